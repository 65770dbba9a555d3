#pragma once

#include <functional>

#include <QDialog>

class QLineEdit;

// Asks for the name of a preset, until it is one that the owner accepts.
class IVPresetNameController : public QDialog {
    Q_OBJECT

public:
    using Accepts = std::function<bool(const QString &name)>;

    IVPresetNameController(
        const QString &defaultName, const QString &informativeText, Accepts accepts, QWidget *parent);

    QString name() const;
    void accept() override;

private:
    Accepts m_accepts;
    QLineEdit *m_name;
};
