#pragma once

#include <QTimer>

#include "PresetsController.h"
#include "Setting.h"

// The themes: those that come with the program, which never change, and the user's. The entries of the
// selected one are the values that all windows read; a change of these reaches the user's file a moment
// later.
class ThemesController : public QObject {
    Q_OBJECT

public:
    explicit ThemesController(Settings &values);
    ~ThemesController() override;

    QStringList names() const;
    QString selectedName() const;
    void select(const QString &name);
    // Selects the copy.
    void duplicateSelected(const QString &name);

    bool isSelectedBuiltIn() const;
    // These two do nothing to a theme that is built in.
    void renameSelected(const QString &name);
    void deleteSelected();

Q_SIGNALS:
    // The names, or which one is selected.
    void changed();

private:
    QVariantMap theme(const QString &name) const;
    void show(const QVariantMap &theme);
    void keepChanges();
    void store(const QList<QVariantMap> &userThemes);

    Settings &m_values;
    Setting<QString> m_lastSelected;
    PresetsController m_userThemes;
    QList<QVariantMap> m_builtInThemes;
    QTimer m_keepSoon;
};
