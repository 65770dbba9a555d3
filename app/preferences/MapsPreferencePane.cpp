#include "MapsPreferencePane.h"

#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

#include "MapsPrefs.h"
#include "settingControls.h"
#include "text.h"
#include "theme.h"

using namespace settingControls;

namespace {

QWidget *tileAddressField(Setting<QString> &address)
{
    auto *field = new QLineEdit;
    field->setMinimumWidth(380);
    field->setPlaceholderText("https://…/{z}/{x}/{y}.png");
    follow(field, address, [field, &address] { field->setText(address()); });
    QObject::connect(field, &QLineEdit::editingFinished, field,
        [field, &address] { address.set(field->text().trimmed()); });
    return field;
}

} // namespace

MapsPreferencePane::MapsPreferencePane()
{
    MapsPrefs &prefs = MapsPrefs::sharedPrefs();
    auto *form = new Form;
    setLayout(form);
    form->addGroup(
        text("Coordinates:"), {checkBox(text("Show decimal degrees"), prefs.displayGPSInDecimalDegrees)});
    form->addGroup(text("Pins:"), {checkBox(text("Group pins that are close together"), prefs.useCluster)});
    form->addGroup(text("Map tiles:"), {tileAddressField(prefs.mapTiles)});

    auto *note = new QLabel(text("No server is asked for anything until you agree in the map."));
    note->setFont(smallFont());
    auto *forget = new QPushButton(text("Forget My Answers"));
    forget->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    Setting<QVariantMap> &consent = prefs.tileServerConsent;
    follow(forget, consent, [forget, &consent] { forget->setEnabled(!consent().isEmpty()); });
    connect(forget, &QPushButton::clicked, &consent, &SettingBase::reset);
    form->addGroup(text("Satellite tiles:"), {tileAddressField(prefs.satelliteTiles), note, forget});
}
