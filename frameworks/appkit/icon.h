#pragma once

#include <QIcon>
#include <QString>

// A picture of the program's own family, drawn in the text colour of the present palette.
QIcon icon(const QString &name);
