#include "ServiceOptionFields.h"

#include "text.h"

#include <QCheckBox>
#include <QComboBox>
#include <QFormLayout>

ServiceOptionFields::ServiceOptionFields(const WebService &service, QFormLayout &form, const Changed &changed)
{
    for (const ServiceOption &option : service.options) {
        const auto tell = [changed, key = option.key](int value) { changed(key, QString::number(value)); };
        if (option.choices.isEmpty()) {
            auto *box = new QCheckBox(text(option.title));
            QObject::connect(box, &QCheckBox::clicked, box, tell);
            m_shows[option.key] = [box](int value) { box->setChecked(value == 1); };
            form.addRow(QString(), box);
            continue;
        }
        auto *choice = new QComboBox;
        for (const QString &title : option.choices)
            choice->addItem(text(title));
        QObject::connect(choice, &QComboBox::activated, choice, [tell](int index) { tell(index + 1); });
        m_shows[option.key] = [choice](int value) { choice->setCurrentIndex(value - 1); };
        form.addRow(text(option.title), choice);
    }
}

void ServiceOptionFields::show(const QVariantMap &values) const
{
    for (const auto &[key, show] : m_shows)
        show(values.value(key).toInt());
}
