#pragma once

#include "IVImage.h"
#include "ShareSettings.h"

#include <QDialog>

class IVObjectsController;
class QCheckBox;
class QFormLayout;
class QHBoxLayout;
class QSlider;
class QSpinBox;

// Asks whether and how pictures shall be shared: the question, the pictures, a form, and the settings of the
// copies. It deletes itself.
class UploaderController : public QDialog {
    Q_OBJECT
public:
    UploaderController(const ImageList &images, const QString &iconName, const QString &question,
        const QString &confirm, const QString &helpAnchor, QWidget *parent);

    const ImageList &images() const { return m_images; } // in the order shown
    ShareSettings settings() const;
    // Its rows stand above those of the settings.
    QFormLayout &form() const { return *m_form; }
    void addSettings(bool takesMovies);
    void setSettings(const ShareSettings &settings);

protected:
    void addSidePane(QWidget *pane); // beside the form

    IVObjectsController *const m_list;

private:
    ImageList m_images;
    QHBoxLayout *const m_panes;
    QFormLayout *const m_form;
    QSpinBox *const m_maxSize;
    QSlider *const m_quality;
    QCheckBox *const m_exportExif;
};
