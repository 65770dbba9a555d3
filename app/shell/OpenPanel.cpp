#include "OpenPanel.h"

#include "fitFileColumns.h"
#include "text.h"

#include <QDialogButtonBox>
#include <QEvent>
#include <QPushButton>

OpenPanel::OpenPanel(QWidget *window, const std::filesystem::path &folder)
    : QFileDialog(window, text("Open"), QFile::decodeName(folder.c_str()))
{
    setOption(DontUseNativeDialog);
    setFileMode(Directory);
    setNameFilter(text("All Files") + " (*)");
    setLabelText(FileName, text("Name:"));
    setLabelText(Accept, text("Open"));
    fitFileColumns(*this);
    findChild<QDialogButtonBox *>()->button(QDialogButtonBox::Open)->installEventFilter(this);
    resize(820, 520);
}

// A panel for folders greys its button for a file.
bool OpenPanel::eventFilter(QObject *watched, QEvent *event)
{
    auto *button = qobject_cast<QPushButton *>(watched);
    if (button && event->type() == QEvent::EnabledChange)
        button->setEnabled(true);
    return QFileDialog::eventFilter(watched, event);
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
