#pragma once

#include "IVImage.h"

#include <QFileDialog>
#include <QLineEdit>

class QAbstractItemView;
class SaveOptionsView;

// Save As: asks for name, format, size and metadata, and leaves the saving to a task.
class IVSavePanel : public QFileDialog {
    Q_OBJECT
public:
    // Loads the picture first; the user may give that up.
    static void runSavePanelForImage(const std::shared_ptr<IVImage> &image, QWidget *window, int frame = 0);

    // For an image that is loaded.
    IVSavePanel(
        std::shared_ptr<IVImage> image, std::shared_ptr<const Picture> picture, QWidget *window, int frame);

private:
    void accept() override;
    void arrange();
    void setName(const QString &name);
    void updateExtension();
    QString usualExtension() const;
    void followExtension();
    double ownQuality() const;
    QAbstractItemView *fileList() const;
    std::filesystem::path typedPath() const { return pathOf(m_name->text()); }
    std::filesystem::path pathOf(const QString &name) const;
    QString freeName(const QString &name) const;
    bool mayReplace(const std::filesystem::path &file);
    void save(const std::filesystem::path &path);

    const std::shared_ptr<IVImage> m_image;
    const std::shared_ptr<const Picture> m_picture;
    const int m_frame;
    const QSize m_size; // of the frame
    SaveOptionsView *const m_options;
    QLineEdit *m_name = nullptr;
    QString m_proposed; // the last name that got its extension here
    QString m_plain; // that name before it needed a number
};
