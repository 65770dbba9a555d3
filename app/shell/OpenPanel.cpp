#include "OpenPanel.h"

#include "fileDialogs.h"
#include "text.h"

OpenPanel::OpenPanel(QWidget *window, const std::filesystem::path &folder)
    : QFileDialog(window, text("Open"), QFile::decodeName(folder.c_str()))
{
    setOption(DontUseNativeDialog);
    setFileMode(Directory);
    setNameFilter(text("All Files") + " (*)");
    setLabelText(FileName, text("Name:"));
    setLabelText(Accept, '&' + text("Open")); // Qt sets it again with every choice
    fitFileColumns(*this);
    keepButtonEnabled(*this); // a panel for folders takes files as well
    resize(820, 520);
}

std::filesystem::path OpenPanel::chosen() const
{
    return QFile::encodeName(selectedFiles().value(0)).toStdString();
}

void OpenPanel::accept()
{
    if (QFile::exists(selectedFiles().value(0)))
        QDialog::accept();
}
