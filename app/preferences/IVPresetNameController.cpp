#include "IVPresetNameController.h"

#include <QDialogButtonBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QVBoxLayout>

#include "alert.h"
#include "text.h"

IVPresetNameController::IVPresetNameController(
    const QString &defaultName, const QString &informativeText, Accepts accepts, QWidget *parent)
    : QDialog(parent)
    , m_accepts(std::move(accepts))
    , m_name(new QLineEdit(defaultName))
{
    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    connect(m_name, &QLineEdit::textChanged, this,
        [this, buttons] { buttons->button(QDialogButtonBox::Ok)->setEnabled(!name().isEmpty()); });

    m_name->setMinimumWidth(320);
    m_name->selectAll();
    auto *column = new QVBoxLayout(this);
    column->setSizeConstraint(QLayout::SetFixedSize);
    column->addWidget(new QLabel(informativeText));
    column->addWidget(m_name);
    column->addWidget(buttons);
}

QString IVPresetNameController::name() const
{
    return m_name->text().trimmed();
}

void IVPresetNameController::accept()
{
    if (m_accepts(name()))
        QDialog::accept();
    else
        alert(this, text("There is already a Theme named “%1”", {name()}),
            text("Please choose a different name"));
}
