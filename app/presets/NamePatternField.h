#pragma once

#include <QListWidget>

// A row of parts that names are made of: tokens, which stand for something, and texts, which stand for
// themselves and can be edited in place. Parts are dragged in from a palette and moved around; Delete removes
// them.
class NamePatternField : public QListWidget {
    Q_OBJECT

public:
    enum Role { Pattern, Palette };

    explicit NamePatternField(Role role);

    // Each a token as a dictionary, or a text.
    QVariantList parts() const;
    void setParts(const QVariantList &parts);
    // After the selected part.
    void insertPart(const QVariant &part);

Q_SIGNALS:
    // By the user.
    void partsChanged();

private:
    Qt::DropActions supportedDropActions() const override;
    void keyPressEvent(QKeyEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
};
