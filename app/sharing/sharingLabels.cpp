#include "sharingLabels.h"

#include "icon.h"
#include "theme.h"

#include <QHBoxLayout>
#include <QLabel>

QLabel *wrappedLabel(const QString &text)
{
    auto *label = new QLabel(text);
    label->setTextFormat(Qt::PlainText);
    label->setWordWrap(true);
    return label;
}

QLayout *questionHeading(const QString &iconName, const QString &question)
{
    auto *picture = new QLabel;
    picture->setPixmap(icon(iconName).pixmap(QSize(24, 24), picture->devicePixelRatioF()));
    QLabel *label = wrappedLabel(question);
    QFont bold = label->font();
    bold.setBold(true);
    label->setFont(bold);

    auto *row = new QHBoxLayout;
    row->setSpacing(look::spacing);
    row->addWidget(picture);
    row->addWidget(label, 1);
    return row;
}
