#include "ChannelSelection.h"

#include "text.h"

#include <QComboBox>

ChannelSelection::ChannelSelection(const QList<Channel> &channels, QWidget *button)
    : IVSLControl(text("Channel:"))
    , m_popUp(new QComboBox)
{
    constexpr const char *titles[] = {"RGB", "Luminance", "Red", "Green", "Blue"};
    for (const Channel channel : channels)
        m_popUp->addItem(text(titles[int(channel)]), int(channel));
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
