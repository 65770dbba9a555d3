#pragma once

#include <QObject>

// How large texts are beside those that the program's measures are made for. The application's font alone
// decides that, whoever sets it.
class TextScale : public QObject {
    Q_OBJECT

public:
    static TextScale &shared();

    double operator()() const;

Q_SIGNALS:
    // Widgets with a size of their own have followed by then.
    void changed();

private:
    TextScale();
    bool eventFilter(QObject *watched, QEvent *event) override;

    double m_lastSize; // of the font, which widgets with one of their own have followed
};
