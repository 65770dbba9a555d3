#include "IVListDirectory.h"

void IVListDirectory::setFiles(std::vector<std::string> files, bool isComplete)
{
    if (!isScanned())
        return;
    m_files = std::make_shared<const std::vector<std::string>>(std::move(files));
    m_isComplete = isComplete;
    if (!isComplete)
        setState(State::Reading);
    readNewList();
}

void IVListDirectory::scanEnded()
{
    m_files.reset();
    IVFileDirectory::scanEnded();
}

void IVListDirectory::readingEnded(State state, bool isLast)
{
    if (isLast && m_isComplete)
        setState(state);
}
