#include "IVLoadingView.h"

#include "KXProgressIndicator.h"
#include "theme.h"

#include <QEvent>
#include <QPainter>
#include <QVBoxLayout>

namespace {

constexpr int side = 64;
constexpr int radius = 10;

} // namespace

IVLoadingView::IVLoadingView(QWidget *parent)
    : QWidget(parent)
{
    setAttribute(Qt::WA_TransparentForMouseEvents);
    setPalette(darkPalette());
    resize(side, side);
    auto *indicator = new KXProgressIndicator(this);
    indicator->startAnimation();
    auto *layout = new QVBoxLayout(this);
    layout->addWidget(indicator, 0, Qt::AlignCenter);
    parent->installEventFilter(this);
    hide();
}

void IVLoadingView::showEvent(QShowEvent *)
{
    center();
}

bool IVLoadingView::eventFilter(QObject *, QEvent *event)
{
    if (event->type() == QEvent::Resize)
        center();
    return false;
}

void IVLoadingView::center()
{
    const QSize room = parentWidget()->size() - size();
    move(qMax(0, room.width() / 2), qMax(0, room.height() / 2));
}

void IVLoadingView::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(QColor(26, 26, 26, 191));
    painter.drawRoundedRect(rect(), radius, radius);
}
