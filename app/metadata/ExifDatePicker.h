#pragma once

#include <QDateTimeEdit>

// A field for a date that may be missing. One that is missing starts as the present time, which counts once
// the user changes it or presses Return.
class ExifDatePicker : public QDateTimeEdit {
    Q_OBJECT

public:
    explicit ExifDatePicker(bool hasTime);

    QDateTime moment() const; // in UTC, whatever clock it was read from
    void setMoment(const QDateTime &moment);
    void setPlaceholder(const QString &text); // for a missing one

private:
    void updateColor();
    void changeEvent(QEvent *event) override;
    void proposeNow();
    void focusInEvent(QFocusEvent *event) override;
    void focusOutEvent(QFocusEvent *event) override;
    bool eventFilter(QObject *object, QEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;

    QDateTime m_proposal; // shown in place of a missing date
};
