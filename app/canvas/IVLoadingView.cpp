#include "IVLoadingView.h"

#include "KXProgressIndicator.h"

#include <QEvent>
#include <QVBoxLayout>

namespace {

constexpr int side = 64;

} // namespace

IVLoadingView::IVLoadingView(QWidget *parent)
    : TorvaPanel(parent)
{
    setAttribute(Qt::WA_TransparentForMouseEvents);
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
