#include "FileNameValidator.h"

#include <QLineEdit>
#include <QToolTip>

#include "text.h"

FileNameValidator::FileNameValidator(QLineEdit &field)
    : QValidator(&field)
    , m_field(field)
{
    field.setValidator(this);
}

QValidator::State FileNameValidator::validate(QString &name, int &) const
{
    if (name.contains('/')) {
        name.replace('/', ':');
        if (m_field.hasFocus())
            QToolTip::showText(m_field.mapToGlobal(m_field.rect().bottomLeft()),
                text("A name can’t have “/” in it, so “:” takes its place."), &m_field);
    }
    return Acceptable;
}
