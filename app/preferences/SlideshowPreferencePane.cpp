#include "SlideshowPreferencePane.h"

#include <QSpinBox>
#include <QStandardPaths>

#include "settingControls.h"
#include "text.h"

using namespace settingControls;

SlideshowPreferencePane::SlideshowPreferencePane()
{
    auto *form = new Form;
    setLayout(form);
    form->addGroup(text("Show each image for:"), {delay()});
    form->addGroup(text("Order:"),
        {checkBox(text("Shuffle"), m_prefs.shufflePlay),
            checkBox(text("Start again after the last image"), m_prefs.loop)});
    form->addGroup(text("Size:"), {checkBox(text("Enlarge small images"), m_prefs.fitToScreen)});
    form->addGroup(text("Transition:"),
        {choice(
             {text("Fade"), text("Move In"), text("Push"), text("Reveal"), text("None")}, m_prefs.transition),
            transitionDuration()});

    const std::vector<QWidget *> titleControls = {
        choice({text("File Name"), text("Caption")}, m_prefs.infoType),
        choice({text("Below the Image"), text("Left"), text("Center"), text("Right")}, m_prefs.infoPosition),
        checkBox(text("With size and position"), m_prefs.extendedInfo)};
    form->addGroup(text("Title:"), {checkBox(text("Show a title"), m_prefs.showTitle)});
    for (QWidget *control : titleControls) {
        form->addRow(QString(), control);
        follow(control, m_prefs.showTitle, [this, control] { control->setEnabled(m_prefs.showTitle()); });
    }

    QWidget *music =
        folderButton(m_prefs.playlist, QStandardPaths::writableLocation(QStandardPaths::MusicLocation));
    follow(music, m_prefs.playMusic, [this, music] { music->setEnabled(m_prefs.playMusic()); });
    form->addGroup(text("Music:"), {checkBox(text("Play music from a folder"), m_prefs.playMusic), music});
}

QWidget *SlideshowPreferencePane::delay()
{
    auto *seconds = new QSpinBox;
    seconds->setRange(1, 3600);
    seconds->setSuffix(text(" s"));
    seconds->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    follow(seconds, m_prefs.delay, [this, seconds] { seconds->setValue(m_prefs.delay()); });
    connect(seconds, &QSpinBox::valueChanged, this, [this](int value) { m_prefs.delay.set(value); });
    return seconds;
}

QWidget *SlideshowPreferencePane::transitionDuration()
{
    // In steps of half a second.
    return slider(
        2, 60, m_prefs.transitionDuration, [this] { return qRound(m_prefs.transitionDuration() * 2); },
        [this](int halves) { m_prefs.transitionDuration.set(halves / 2.0); },
        [this] { return QString::asprintf("%.1f s", m_prefs.transitionDuration()); });
}
