#pragma once

#include "IVImageStandardFilters.h"
#include "IVSLControl.h"

class QComboBox;

// The row that chooses the channel of levels or curves.
class ChannelSelection : public IVSLControl {
    Q_OBJECT

public:
    using Channel = IVImageStandardFilters::Channel;

    // A button may stand behind the menu.
    explicit ChannelSelection(const QList<Channel> &channels, QWidget *button = nullptr);

    Channel channel() const;

Q_SIGNALS:
    void channelSelected();

private:
    QComboBox *const m_popUp;
};
