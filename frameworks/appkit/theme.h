#pragma once

#include <optional>

#include <QApplication>
#include <QFont>
#include <QObject>
#include <QPalette>
#include <QSet>

// The measures of the program's look, in points. Layouts have them by themselves.
namespace look {
inline constexpr int margin = 12;
inline constexpr int spacing = 8;
inline constexpr int radius = 4;
inline constexpr int rowHeight = 24;
} // namespace look

// With high contrast while the desktop asks for it.
QPalette lightPalette();
QPalette darkPalette();
bool appearanceIsDark(const QPalette &palette = QApplication::palette());

// The desktop's wish.
class HighContrast : public QObject {
    Q_OBJECT

public:
    static HighContrast &shared();
    bool isWanted = false;

Q_SIGNALS:
    void changed(); // windows have their colours by then
};
bool hasHighContrast();

// A quieter shade for lines, icons and less important texts, as far as the contrast allows.
QColor faded(QColor color, float strength);
// For thin lines between parts of a window.
QColor separatorColor(const QPalette &palette);
// Around controls, with a contrast of 3 and more to any window.
QColor controlLineColor(const QPalette &palette);
// For captions, status lines and dense panels.
QFont smallFont();

// Gives the whole program its look, light or dark and with the contrast that the desktop says, also when that
// changes.
class Theme : public QObject {
    Q_OBJECT

public:
    Theme();

    // The user's own choice, or none to go with the desktop.
    void setDark(std::optional<bool> isDark);

private Q_SLOTS:
    void desktopSettingChanged(const QString &group, const QString &key, const class QDBusVariant &value);

private:
    void askDesktop();
    void setColorScheme(const QVariant &scheme);
    void setContrast(const QString &key, bool isWanted);
    void setFont(const QString &name);
    void setTextScale(double scale);
    void apply();

    bool m_isDarkByDefault;
    bool m_isDesktopDark = false;
    std::optional<bool> m_choice;
    double m_textScale = 1; // in the application's font
    QSet<QString> m_contrastWishes; // the settings that ask for it
};
