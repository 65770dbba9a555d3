#include "IVHistogramBlockView.h"

#include "GeneralPrefs.h"
#include "IVHistogramLayer.h"
#include "focusRing.h"
#include "text.h"
#include "theme.h"

#include <QActionGroup>
#include <QContextMenuEvent>
#include <QMenu>
#include <QPainter>

#include <utility>

class IVHistogramBlockView::Plot : public QWidget {
public:
    Plot()
    {
        setFont(smallFont());
        setFixedHeight(area().bottom() + 1 + fontMetrics().height() + look::margin);
        setAccessibleName(text("Histogram"));
        setFocusPolicy(Qt::TabFocus); // for the menu key
        connect(
            &GeneralPrefs::sharedPrefs().histogramType, &SettingBase::changed, this, [this] { update(); });
    }

    IVHistogramLayer layer;
    QString exposureTime;
    QString aperture;
    QString iso;

private:
    QRect area() const
    {
        return {(width() - IVHistogramLayer::histogramWidth) / 2, 2, IVHistogramLayer::histogramWidth, 100};
    }

    void paintEvent(QPaintEvent *) override
    {
        QPainter painter(this);
        layer.histogramType = IVHistogramData::Type(GeneralPrefs::sharedPrefs().histogramType());
        layer.paint(painter, area());

        const QRect line(area().left(), area().bottom() + 6, area().width(), fontMetrics().height());
        const auto write = [&](Qt::Alignment side, const QString &caption, const QString &value) {
            painter.drawText(line, side, text(caption, {value.isEmpty() ? "-" : value}));
        };
        write(Qt::AlignLeft, "%1 s", exposureTime);
        write(Qt::AlignHCenter, "f/%1", aperture);
        write(Qt::AlignRight, "ISO %1", iso);
        if (hasFocus())
            drawFocusRing(painter, area().adjusted(-2, -2, 2, 2), palette(), 0);
    }

    void contextMenuEvent(QContextMenuEvent *event) override
    {
        using Type = IVHistogramData::Type;
        constexpr std::pair<const char *, Type> choices[] = {{"Luminance", Type::Luminance},
            {"RGB", Type::RGB}, {"Red Channel", Type::Red}, {"Green Channel", Type::Green},
            {"Blue Channel", Type::Blue}};
        if (!area().contains(event->pos()))
            return;
        auto *menu = new QMenu(this);
        menu->setAttribute(Qt::WA_DeleteOnClose);
        auto *group = new QActionGroup(menu);
        for (const auto &[title, type] : choices) {
            QAction *action = menu->addAction(text(title), this,
                [type = int(type)] { GeneralPrefs::sharedPrefs().histogramType.set(type); });
            group->addAction(action)->setCheckable(true);
            action->setChecked(int(type) == GeneralPrefs::sharedPrefs().histogramType());
        }
        menu->popup(event->globalPos());
    }
};

IVHistogramBlockView::IVHistogramBlockView(const QString &prefix)
    : IVFilterBlockView("Histogram", prefix)
    , m_plot(new Plot)
{
    setCanCollapse(false);
    setContent(m_plot);
}

void IVHistogramBlockView::showHistograms(const Histograms &histograms)
{
    m_plot->layer.histogramData = histograms.adjusted;
    m_plot->exposureTime = histograms.exposureTime;
    m_plot->aperture = histograms.aperture;
    m_plot->iso = histograms.iso;
    m_plot->update();
}

void IVHistogramBlockView::currentPixelColor(const PickedColor &color)
{
    m_plot->layer.currentLuminance = IVHistogramLayer::luminance(color.adjusted);
    m_plot->update();
}
