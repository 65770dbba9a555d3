#pragma once

#include "IVFileDirectory.h"

// A directory whose images are the files of any list: the hits of a search, an album. A kind gives the list
// when scanBegan asks for it, at once or later, and again whenever it changes.
class IVListDirectory : public IVFileDirectory {
protected:
    using IVFileDirectory::IVFileDirectory;

    // Absolute, plain paths. Files that aren't there are left out. The state stays Reading until the list is
    // complete.
    void setFiles(std::vector<std::string> files, bool isComplete = true);
    const std::shared_ptr<const std::vector<std::string>> &files() const { return m_files; }
    bool isComplete() const { return m_isComplete; }

    void scanBegan() override { setState(State::Reading); }
    void scanEnded() override;
    // A kind may add a way to prepare its images.
    void describe(FolderReader::Task &task) override { task.files = m_files; }

private:
    bool isWanted() const override { return isScanned() && m_files; }
    void readingEnded(State state, bool isLast) override;

    std::shared_ptr<const std::vector<std::string>> m_files; // while it is scanned
    bool m_isComplete = false;
};
