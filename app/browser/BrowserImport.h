#pragma once

#include "IVObjectsController.h"

#include <QWidget>

class IVImportSidebarViewController;
class IVSidebarViewController;
class QComboBox;

// The bar below the thumbnails of a camera, which imports the selected images into a folder. While it shows,
// the inspector has a tab with its options.
class BrowserImport : public QWidget {
    Q_OBJECT
public:
    BrowserImport(IVObjectsController &images, IVSidebarViewController &inspector);

    void setOffered(bool isOffered);

Q_SIGNALS:
    void inspectorWanted();

private:
    void restoreCurrentState();
    void saveCurrentState() const;
    void setDestinations(const QString &destination, const QStringList &recent);
    QStringList recentDestinations() const;
    std::filesystem::path destination() const;

    void browseDestinationFolder();
    void checkDestination();
    bool mayCreateDestination();
    void startImport(const ImageList &images, const std::filesystem::path &folder);

    void paintEvent(QPaintEvent *event) override;

    IVObjectsController &m_images;
    IVSidebarViewController &m_inspector;
    IVImportSidebarViewController *const m_options;
    QComboBox *const m_folder;
};
