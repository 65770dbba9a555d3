#include "TileServerNotice.h"

#include "MapsPrefs.h"
#include "text.h"
#include "theme.h"

#include <QHBoxLayout>
#include <QLabel>
#include <QPushButton>

TileServerNotice::TileServerNotice(QWidget *parent)
    : QWidget(parent)
    , m_question(new QLabel)
{
    setAutoFillBackground(true);
    setAttribute(Qt::WA_NoMousePropagation);
    m_question->setWordWrap(true);
    auto *column = new QVBoxLayout(this);
    column->setContentsMargins(look::margin, look::spacing, look::margin, look::spacing);
    column->addWidget(m_question);
    auto *row = new QHBoxLayout;
    column->addLayout(row);
    row->addStretch();
    for (const bool agrees : {false, true}) {
        auto *button = new QPushButton(agrees ? text("Load Details") : text("Stay Offline"));
        row->addWidget(button);
        connect(button, &QPushButton::clicked, this, [this, agrees] {
            Setting<QVariantMap> &consent = MapsPrefs::sharedPrefs().tileServerConsent;
            QVariantMap answers = consent();
            answers.insert(m_server, agrees);
            consent.set(answers);
        });
    }
    hide();
}

void TileServerNotice::setServer(const QString &server)
{
    if (std::exchange(m_server, server) == server)
        return;
    m_question->setText(
        text("Load a detailed map from %1? That server then learns which places you look at.", {server}));
    setVisible(!server.isEmpty());
}
