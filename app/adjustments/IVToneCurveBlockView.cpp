#include "IVToneCurveBlockView.h"

#include "ChannelSelection.h"
#include "IVCurvesView.h"
#include "text.h"

#include <QHBoxLayout>
#include <QLabel>
#include <QToolButton>

IVToneCurveBlockView::IVToneCurveBlockView(const QString &prefix)
    : IVFilterBlockView("Curves", prefix, Filters::Group::ToneCurve)
    , m_channelSelection(
          new ChannelSelection({Filters::Channel::RGB, Filters::Channel::Luminance, Filters::Channel::Red,
                                   Filters::Channel::Green, Filters::Channel::Blue},
              makePickerButton(text("Pick a tone to add a point"))))
    , m_editor(new IVCurvesView)
    , m_input(new QLabel)
    , m_output(new QLabel)
{
    addControls({m_channelSelection, new IVSLControl(m_editor), new IVSLControl(makeInfoLine())});
    observe(m_editor);
    connect(m_channelSelection, &ChannelSelection::channelSelected, this, &IVToneCurveBlockView::reloadData);
    connect(revertButton(), &QToolButton::clicked, m_editor, &IVCurvesView::reset);
    connect(m_editor, &IVCurvesView::elementsDidChange, this, &IVToneCurveBlockView::showEditingPoint);
    connect(m_editor, &IVCurvesView::valueChanged, this, [this] {
        adjust([this](Filters &filters) {
            filters.setCurve(m_channelSelection->channel(), m_editor->currentCurve().points());
        });
    });
    showEditingPoint();
}

QWidget *IVToneCurveBlockView::makeInfoLine()
{
    auto *line = new QWidget;
    auto *row = new QHBoxLayout(line);
    row->setContentsMargins({});
    row->setAlignment(Qt::AlignHCenter);
    for (QLabel *label : {new QLabel(text("Input:")), m_input, new QLabel(text("Output:")), m_output})
        row->addWidget(label);
    m_input->setFixedWidth(40);
    m_output->setFixedWidth(40);
    return line;
}

void IVToneCurveBlockView::showEditingPoint()
{
    const std::optional<QPointF> point = m_editor->currentCurve().editingPoint();
    m_input->setText(point ? QString::number(int(point->x())) : "-");
    m_output->setText(point ? QString::number(int(point->y())) : "-");
}

void IVToneCurveBlockView::selectionDidChange(const std::shared_ptr<IVImage> &image)
{
    m_editor->reset();
    IVFilterBlockView::selectionDidChange(image);
}

void IVToneCurveBlockView::showHistograms(const Histograms &histograms)
{
    m_editor->setHistogram(histograms.beforeCurve);
}

void IVToneCurveBlockView::currentPixelColor(const PickedColor &color)
{
    m_editor->setCurrentColor(color.beforeCurve);
}

void IVToneCurveBlockView::selectedPixelColor(const PickedColor &color)
{
    m_editor->insertPointAt(*IVHistogramLayer::luminance(color.beforeCurve));
    m_editor->setFocus(); // the arrow keys move the new point
}

void IVToneCurveBlockView::showFilters(const Filters &filters)
{
    m_editor->setCurves(filters, m_channelSelection->channel());
}

void IVToneCurveBlockView::setDefaults(Filters &filters) const
{
    for (int i = 0; i < Filters::ChannelCount; ++i)
        filters.setCurve(Filters::Channel(i), {});
}
