#include "ChannelSelection.h"

#include "isInOrder.h"
#include "text.h"

#include <QComboBox>

namespace {

struct ChannelTitle {
    ChannelSelection::Channel channel;
    const char *title;
};

constexpr ChannelTitle titles[] = {{ChannelSelection::Channel::RGB, "RGB"},
    {ChannelSelection::Channel::Luminance, "Luminance"}, {ChannelSelection::Channel::Red, "Red"},
    {ChannelSelection::Channel::Green, "Green"}, {ChannelSelection::Channel::Blue, "Blue"}};
static_assert(isInOrder(titles, &ChannelTitle::channel));

} // namespace

ChannelSelection::ChannelSelection(const QList<Channel> &channels, QWidget *button)
    : IVSLControl(text("Channel:"))
    , m_popUp(new QComboBox)
{
    for (const Channel channel : channels)
        m_popUp->addItem(text(titles[int(channel)].title), int(channel));
    m_popUp->setAccessibleName(text("Channel:"));
    addContent(m_popUp);
    if (button)
        addContent(button);
    connect(m_popUp, &QComboBox::currentIndexChanged, this, &ChannelSelection::channelSelected);
}

ChannelSelection::Channel ChannelSelection::channel() const
{
    return Channel(m_popUp->currentData().toInt());
}
