#include "SoftwareUpdatePreferencePane.h"

#include "Updater.h"
#include "settingControls.h"
#include "text.h"
#include "timeFormat.h"

#include <QLabel>
#include <QPushButton>

using namespace settingControls;

SoftwareUpdatePreferencePane::SoftwareUpdatePreferencePane(Updater &updater)
{
    SoftwareUpdatePrefs &prefs = SoftwareUpdatePrefs::sharedPrefs();
    auto *frequency = new QComboBox;
    frequency->addItems({text("Every Hour"), text("Every 7 Hours"), text("Every 31 Hours")});
    follow(frequency, prefs.selectedUpdateFrequencyTag,
        [frequency, &prefs] { frequency->setCurrentIndex(prefs.selectedUpdateFrequencyTag() - 1); });
    follow(frequency, prefs.automaticallyChecks,
        [frequency, &prefs] { frequency->setEnabled(prefs.automaticallyChecks()); });
    connect(frequency, &QComboBox::activated, this,
        [&prefs](int index) { prefs.selectedUpdateFrequencyTag.set(index + 1); });

    auto *lastCheck = new QLabel;
    follow(lastCheck, updater.lastUpdateCheckDate, [lastCheck, &updater] {
        const QDateTime date = updater.lastUpdateCheckDate();
        lastCheck->setText(date.isValid() ? naturalDateFormat(date) : text("No checks performed."));
    });
    auto *checkNow = new QPushButton(text("Check Now"));
    checkNow->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    connect(checkNow, &QPushButton::clicked, &updater, &Updater::checkForUpdates);

    auto *form = new Form;
    form->setContentsMargins({});
    form->addGroup(text("Updates:"),
        {checkBox(text("Check automatically"), prefs.automaticallyChecks), frequency,
            checkBox(text("Include versions that are still being tested"), prefs.checkForPrereleases)});
    form->addGroup(text("Last check:"), {lastCheck, checkNow});
    auto *controls = new QWidget;
    controls->setLayout(form);
    controls->setEnabled(updater.hasFeed());

    auto *column = new QVBoxLayout(this);
    column->setSpacing(2 * form->horizontalSpacing());
    column->addWidget(new QLabel(text(updater.hasFeed()
            ? "A check sends the version and its date. Vosk downloads and installs nothing."
            : "This copy of Vosk has no address to ask for updates, so it never asks.\n"
              "Newer versions come from where you got this one.")));
    column->addWidget(controls);
}

QString SoftwareUpdatePreferencePane::naturalDateFormat(const QDateTime &date)
{
    const QDateTime local = date.toLocalTime();
    const QStringList days{text("Yesterday"), text("Today"), text("Tomorrow")};
    const QString day = days.value(QDate::currentDate().daysTo(local.date()) + 1);
    const QString time = QLocale().toString(local.time(), timeFormat());
    return day.isEmpty() ? QLocale().toString(local.date(), QLocale::ShortFormat) + ' ' + time
                         : text("%1 at %2", {day, time});
}
