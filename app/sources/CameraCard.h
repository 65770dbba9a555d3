#pragma once

#include "IVFileDirectory.h"

// The row of a volume on which a camera has left its pictures: a memory card in a reader, a phone that is
// mounted. They are files like any others.
// They are read without libgphoto2, which hides some formats.
class CameraCard : public IVFileDirectory {
public:
    // Waits for the disk. Nothing when no camera has used the volume.
    static KXFSRef find(const std::filesystem::path &volume);

    // The name is a plain part of a path.
    CameraCard(IVDirectoryRoot &root, const std::filesystem::path &heading, const QString &name,
        const KXFSRef &volume);

    std::filesystem::path path() const override { return m_path; }
    QString name() const override { return QString::fromStdString(m_path.filename()); }
    QIcon icon() const override;
    bool isLeaf() const override { return true; }
    bool isDevice() const override { return true; }
    void fillMenu(CommandMenu &menu, const SidebarRequest &request) override;

    const KXFSRef &volume() const { return m_volume; }

private:
    void describe(FolderReader::Task &task) override;
    void readingEnded(State state, bool) override { setState(state); }

    const std::filesystem::path m_path;
    const KXFSRef m_volume;
};
