#include "NameEditor.h"

#include "FileNameValidator.h"
#include "text.h"

#include <QApplication>
#include <QKeyEvent>

NameEditor::NameEditor(const QString &name, QWidget *parent)
    : QLineEdit(name, parent)
    , m_oldName(name)
{
    setAccessibleName(::text("Name"));
    QPalette colors; // of a field, in place of the view's, which may be as dark as the text
    colors.setBrush(QPalette::Base, QApplication::palette().base());
    setPalette(colors);
    new FileNameValidator(*this);
    selectBaseName(*this);
    connect(this, &QLineEdit::editingFinished, this, [this] { end(text()); });
}

void NameEditor::selectBaseName(QLineEdit &field)
{
    const int dot = int(field.text().lastIndexOf(QLatin1Char('.')));
    field.setSelection(0, dot > 0 ? dot : int(field.text().size()));
}

void NameEditor::keyPressEvent(QKeyEvent *event)
{
    if (event->key() == Qt::Key_Escape)
        end(m_oldName);
    else
        QLineEdit::keyPressEvent(event);
    event->accept(); // Return would open the image as well
}

// Losing the focus ends it again.
void NameEditor::end(const QString &name)
{
    if (std::exchange(m_hasEnded, true))
        return;
    hide();
    deleteLater();
    Q_EMIT ended(name);
}
