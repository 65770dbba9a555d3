#pragma once

#include "FontsAndColorsPrefs.h"
#include "GeneralPrefs.h"
#include "KXPreferencePane.h"
#include "settingControls.h"

// The theme and what it consists of. Before a theme that comes with the program changes, the user makes a
// copy.
class FontsAndColorsPreferencePane : public KXPreferencePane {
    Q_OBJECT

public:
    FontsAndColorsPreferencePane();

private:
    QWidget *appearanceButtons();
    QWidget *themeChoice();
    void addAreas(settingControls::Form &form);
    void changeEvent(QEvent *event) override;
    void enableWells();
    // Each below its caption.
    QLayout *colors(const std::vector<std::pair<QString, Setting<QColor> *>> &settings);

    QWidget *fontField(FontSetting &setting);
    QWidget *colorWell(Setting<QColor> &setting);
    QWidget *pictureButton(ThemeImageSetting &setting);
    QWidget *themedCheckBox(const QString &title, Setting<bool> &setting);

    bool canEdit();
    bool makeCopy();
    void renameTheme();
    void deleteTheme();
    QString askForName(const QString &proposed, const QStringList &taken);
    void browse(ThemeImageSetting &setting);

    FontsAndColorsPrefs &m_prefs = FontsAndColorsPrefs::sharedPrefs();
    GeneralPrefs &m_general = GeneralPrefs::sharedPrefs();
    std::vector<std::pair<QWidget *, const ThemeColorSetting *>> m_replaceable;
};
