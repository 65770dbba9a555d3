/*
 * Reads and writes values nested in maps and lists by a dotted path. stepsOf() cuts the path into
 * steps; lookUp() follows one step down, and storeAlong() goes down on copies and puts them back
 * on its way up. The overloads for Settings wrap the value of the path's first key in a small map,
 * so that both kinds share the same walk.
 */
#include "keyPaths.h"

#include <limits>
#include <optional>

#include <QRegularExpression>

#include "Settings.h"

namespace {

struct PathStep {
    QString key;
    std::optional<qsizetype> index;
};

QList<PathStep> stepsOf(const QString &keyPath)
{
    // The greedy first group leaves only the last brackets as the index: "a[1][2]" is element 2
    // under the key "a[1]".
    static const QRegularExpression subscript(R"(^(.+)\[([0-9]*)\]$)");
    QList<PathStep> steps;
    for (const QString &component : keyPath.split('.')) {
        const auto match = subscript.match(component);
        if (!match.hasMatch()) {
            steps.append({component, {}});
            continue;
        }
        bool fits = false;
        // The leading zero makes "list[]" mean element 0. A number too big for an int becomes the
        // largest int, which lies past the end of a list, so it finds nothing and stores nothing.
        const int index = ('0' + match.captured(2)).toInt(&fits);
        steps.append({match.captured(1), fits ? index : std::numeric_limits<int>::max()});
    }
    return steps;
}

QVariant lookUp(const QVariantMap &map, const PathStep &step)
{
    return step.index ? map.value(step.key).toList().value(*step.index) : map.value(step.key);
}

// False when nothing has changed.
bool storeAlong(QVariantMap &map, const QList<PathStep> &steps, QVariant value)
{
    const PathStep &step = steps.first();
    if (steps.size() > 1) {
        QVariantMap inner = lookUp(map, step).toMap();
        if (!storeAlong(inner, steps.mid(1), value))
            return false;
        // From here on the changed inner map is the value to store, one level up.
        value = inner;
    }
    if (step.index) {
        QVariantList list = map.value(step.key).toList();
        // With two elements, a valid value may go to 0, 1 or 2, where 2 appends; a removal needs 0
        // or 1.
        if (*step.index >= list.size() + (value.isValid() ? 1 : 0))
            return false;
        if (*step.index < list.size())
            list.removeAt(*step.index);
        if (value.isValid())
            list.insert(*step.index, value);
        value = list;
    }
    if (!value.isValid())
        return map.remove(step.key) > 0;
    map.insert(step.key, value);
    return true;
}

} // namespace

QVariant valueAtKeyPath(const QVariantMap &root, const QString &keyPath)
{
    QVariant value = root;
    for (const PathStep &step : stepsOf(keyPath))
        value = lookUp(value.toMap(), step);
    return value;
}

QVariant valueAtKeyPath(const Settings &settings, const QString &keyPath)
{
    // Even an empty path splits into one step with an empty key, so there is a first one.
    const QString key = stepsOf(keyPath).first().key;
    return valueAtKeyPath({{key, settings.value(key)}}, keyPath);
}

void setValueAtKeyPath(QVariantMap &root, const QString &keyPath, const QVariant &value)
{
    storeAlong(root, stepsOf(keyPath), value);
}

void setValueAtKeyPath(Settings &settings, const QString &keyPath, const QVariant &value)
{
    const QList<PathStep> steps = stepsOf(keyPath);
    const QString &key = steps.first().key;
    QVariantMap root{{key, settings.value(key)}};
    if (storeAlong(root, steps, value))
        settings.set(key, root.value(key));
}
