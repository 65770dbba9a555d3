#include "ThemesController.h"

#include <QFile>

#include "PropertyList.h"
#include "failureReason.h"

namespace {

const QString nameKey = "name";
const QString defaultKey = "default"; // its presence counts
const QString firstTheme = "User Theme";

// A colour that is being chosen changes many times a second.
constexpr int pauseBeforeKeeping = 300; // milliseconds

QList<QVariantMap> builtInThemes()
{
    QFile file(":/themes/Themes.plist");
    QList<QVariantMap> themes;
    if (file.open(QFile::ReadOnly)) {
        for (const QVariant &theme : PropertyList::read(file.readAll()).toList())
            themes.append(theme.toMap());
    }
    return themes;
}

auto withName(const QString &name)
{
    return [name](const QVariantMap &theme) { return theme.value(nameKey) == name; };
}

QVariantMap copyOf(QVariantMap theme, const QString &name)
{
    theme.remove(defaultKey);
    theme.insert(nameKey, name);
    return theme;
}

} // namespace

ThemesController::ThemesController(Settings &values)
    : m_values(values)
    , m_lastSelected("ThemeName")
    , m_userThemes("Themes")
    , m_builtInThemes(builtInThemes())
{
    const QString name = m_lastSelected();
    // A new user starts with a theme to change at will.
    if (name.isEmpty() && m_userThemes.presets().isEmpty())
        m_userThemes.setPresets({copyOf(theme({}), firstTheme)});
    show(theme(name.isEmpty() ? firstTheme : name));

    m_keepSoon.setSingleShot(true);
    m_keepSoon.setInterval(pauseBeforeKeeping);
    connect(&m_keepSoon, &QTimer::timeout, this, &ThemesController::keepChanges);
    connect(&m_values, &Settings::changed, &m_keepSoon, qOverload<>(&QTimer::start));
}

ThemesController::~ThemesController()
{
    if (m_keepSoon.isActive())
        keepChanges();
}

QStringList ThemesController::names() const
{
    QStringList names;
    for (const QVariantMap &theme : m_userThemes.presets() + m_builtInThemes)
        names.append(theme[nameKey].toString());
    names.sort();
    return names;
}

QString ThemesController::selectedName() const
{
    return m_values.value(nameKey).toString();
}

void ThemesController::select(const QString &name)
{
    keepChanges();
    show(theme(name));
    m_lastSelected.set(selectedName());
    Q_EMIT changed();
}

void ThemesController::duplicateSelected(const QString &name)
{
    keepChanges();
    store(m_userThemes.presets() + QList{copyOf(m_values.values(), name)});
    select(name);
}

bool ThemesController::isSelectedBuiltIn() const
{
    return m_userThemes.presetWithName(selectedName()).isEmpty();
}

void ThemesController::renameSelected(const QString &name)
{
    QList<QVariantMap> themes = m_userThemes.presets();
    const auto selected = std::ranges::find_if(themes, withName(selectedName()));
    if (selected == themes.end())
        return;
    m_values.set(nameKey, name);
    *selected = m_values.values();
    store(themes);
    m_lastSelected.set(name);
    Q_EMIT changed();
}

void ThemesController::deleteSelected()
{
    QList<QVariantMap> themes = m_userThemes.presets();
    if (themes.removeIf(withName(selectedName())) == 0)
        return;
    store(themes);
    select({});
}

// The default one when there is none of that name.
QVariantMap ThemesController::theme(const QString &name) const
{
    const QList<QVariantMap> themes = m_userThemes.presets() + m_builtInThemes;
    auto theme = std::ranges::find_if(themes, withName(name));
    if (theme == themes.end())
        theme =
            std::ranges::find_if(themes, [](const QVariantMap &each) { return each.contains(defaultKey); });
    return theme == themes.end() ? QVariantMap() : *theme;
}

void ThemesController::show(const QVariantMap &theme)
{
    m_values.setValues(theme);
    m_keepSoon.stop();
}

void ThemesController::keepChanges()
{
    m_keepSoon.stop();
    QList<QVariantMap> themes = m_userThemes.presets();
    const auto selected = std::ranges::find_if(themes, withName(selectedName()));
    if (selected == themes.end())
        return;
    *selected = m_values.values();
    store(themes);
}

void ThemesController::store(const QList<QVariantMap> &userThemes)
{
    m_userThemes.setPresets(userThemes);
    try {
        m_userThemes.save();
    } catch (const std::exception &error) {
        Q_EMIT Settings::shared().saveFailed(failureReason(error));
    }
}
