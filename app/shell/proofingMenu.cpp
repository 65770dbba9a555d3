#include "proofingMenu.h"

#include "CommandTarget.h"
#include "SoftProofing.h"
#include "text.h"

#include <algorithm>
#include <vector>

#include <QMenu>

namespace {

using Profiles = std::vector<IVColorSpace::Pointer>;

// Several may have one name; then their files tell them apart.
QString titleOf(const IVColorSpace &profile, const Profiles &all)
{
    const QString &name = profile.description();
    const bool isAlone =
        std::ranges::count(all, name, [](const auto &other) { return other->description(); }) == 1;
    return isAlone ? name : text("%1 (%2)", {name, QString::fromStdString(profile.path().filename())});
}

void addProfiles(QMenu &menu, const QString &heading, const Profiles &profiles)
{
    menu.addSeparator();
    menu.addAction(heading)->setEnabled(false);
    const IVColorSpace::Pointer &chosen = SoftProofing::shared().proofingProfile();
    for (const IVColorSpace::Pointer &profile : profiles) {
        QAction *entry = menu.addAction("   " + titleOf(*profile, profiles).replace('&', "&&"), &menu,
            [profile] { SoftProofing::shared().setProofingProfile(profile); });
        entry->setCheckable(true);
        entry->setChecked(chosen && chosen->profile() == profile->profile());
    }
}

void fillProofingMenu(QMenu &menu)
{
    using Model = IVColorSpace::Model;
    const Profiles common{IVColorSpace::sRGB(), IVColorSpace::adobeRGB1998()};
    Profiles rgb = IVColorSpace::arrayOfAllProfiles(Model::RGB);
    std::erase_if(rgb, [&](const auto &profile) {
        return std::ranges::any_of(common, [&](const auto &other) { return *profile == *other; });
    });
    menu.clear();
    addProfiles(menu, text("Common profiles"), common);
    addProfiles(menu, text("RGB profiles"), rgb);
    addProfiles(menu, text("Gray profiles"), IVColorSpace::arrayOfAllProfiles(Model::Gray));
    addProfiles(menu, text("CMYK profiles"), IVColorSpace::arrayOfAllProfiles(Model::CMYK));
}

} // namespace

void addProofingCommand(CommandTarget &target)
{
    SoftProofing &proofing = SoftProofing::shared();
    const auto isOn = [&proofing] { return proofing.isOnscreenProofingEnabled(); };
    Command &command = target.addCommand(
        "onscreenProofing", [&proofing, isOn] { proofing.setOnscreenProofingEnabled(!isOn()); },
        [&proofing] { return proofing.proofingProfile() != nullptr; });
    command.checked = isOn;
}

void addProofingMenu(QMenu &menu)
{
    QMenu *profiles = menu.addMenu(text("Proofing Profile"));
    QObject::connect(profiles, &QMenu::aboutToShow, profiles, [profiles] { fillProofingMenu(*profiles); });
}
