#pragma once

#include <QLineEdit>

// A field in which the user changes a file's name, with all but the extension selected. It ends with Return
// or when another widget gets the focus, and then deletes itself.
class NameEditor : public QLineEdit {
    Q_OBJECT
public:
    NameEditor(const QString &name, QWidget *parent);

    static void selectBaseName(QLineEdit &field);

Q_SIGNALS:
    void ended(const QString &name); // the old one after Escape

private:
    void keyPressEvent(QKeyEvent *event) override;
    void end(const QString &name);

    const QString m_oldName;
    bool m_hasEnded = false;
};
