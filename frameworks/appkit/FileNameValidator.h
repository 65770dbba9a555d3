#pragma once

#include <QValidator>

class QLineEdit;

// For fields in which the user names a file. A slash can't be part of a name, so it turns at once into the
// colon that stands for it on the disk, and the user is told.
class FileNameValidator : public QValidator {
    Q_OBJECT
public:
    explicit FileNameValidator(QLineEdit &field);

private:
    State validate(QString &name, int &cursor) const override;

    QLineEdit &m_field;
};
