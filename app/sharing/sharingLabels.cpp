#include "sharingLabels.h"

#include "icon.h"
#include "theme.h"

#include <QHBoxLayout>
#include <QLabel>
#include <QPainter>

namespace {

// Painted each time, since the text colour changes with the desktop's.
class IconView : public QWidget {
public:
    explicit IconView(const QString &name)
        : m_icon(icon(name))
    {
        setFixedSize(24, 24);
    }

protected:
    void paintEvent(QPaintEvent *) override
    {
        QPainter painter(this);
        m_icon.paint(&painter, rect());
    }

private:
    const QIcon m_icon;
};

} // namespace

QLabel *wrappedLabel(const QString &text)
{
    auto *label = new QLabel(text);
    label->setWordWrap(true);
    return label;
}

QLayout *questionHeading(const QString &iconName, const QString &question)
{
    QLabel *label = wrappedLabel(question);
    QFont bold = label->font();
    bold.setBold(true);
    label->setFont(bold);

    auto *row = new QHBoxLayout;
    row->setSpacing(look::spacing);
    row->addWidget(new IconView(iconName));
    row->addWidget(label, 1);
    return row;
}
