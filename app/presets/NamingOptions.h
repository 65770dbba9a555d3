#pragma once

#include <vector>

#include <QObject>
#include <QVariantMap>

class QComboBox;
class QFormLayout;
class QLineEdit;
class QSpinBox;

// The rows of a form that say what the tokens of a name print: custom name, counter, date and separator.
class NamingOptions : public QObject {
    Q_OBJECT

public:
    // Adds the rows to the form, which owns all then.
    explicit NamingOptions(QFormLayout *form);

    // By the keys of a preset's values. What is missing, or is no choice, becomes the first one.
    void setValues(const QVariantMap &values);
    QVariantMap values() const;
    QLineEdit &customName() const { return *m_customName; }
    void setUsesCustomName(bool uses); // else its row is grey

Q_SIGNALS:
    // By the user.
    void changed(const QString &key, const QVariant &value);

private:
    QComboBox *choice(const QString &key, const QStringList &titles);
    QVariantList trimmedWords() const;

    QLineEdit *const m_customName;
    QWidget *m_customNameTitle = nullptr;
    QLineEdit *const m_trimmedWords;
    QSpinBox *const m_counterStart;
    std::vector<std::pair<QString, QComboBox *>> m_choices; // by key
};
