#pragma once

#include <filesystem>
#include <stop_token>

#include <QVariantMap>
#include <QWidget>

class QCheckBox;
class QComboBox;
class QGridLayout;
class QLabel;

// The controls for the options of a smart folder: one row a criterion, and the scope. Using a control of a
// criterion turns it on.
class IVRuleEditor : public QWidget {
public:
    explicit IVRuleEditor(QVariantMap options, QWidget *parent = nullptr);

    // What the user left alone is as it was given.
    const QVariantMap &options() const { return m_options; }

private:
    struct Choice {
        const char *title;
        QVariant value;
    };

    QComboBox *popUp(const QString &key, const QVariant &present, const QList<Choice> &choices);
    QWidget *field(const QString &key, const QString &hint);
    QWidget *stars();
    QWidget *swatches();
    void addRule(const char *title, const QString &name, QWidget *comparison, QWidget *value);
    void addScope();
    void checkFolder(const std::filesystem::path &folder);
    void set(const QString &key, const QVariant &value);

    QVariantMap m_options;
    QGridLayout *const m_grid;
    QMap<QString, QCheckBox *> m_switches; // by what the keys of their criterion begin with
    QLabel *const m_reason;
    std::stop_source m_question; // to the folder's disk
};
