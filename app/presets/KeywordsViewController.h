#pragma once

#include "PresetsWindowController.h"

class QListWidget;
class QListWidgetItem;

// Edits the keywords of a set. They can be dragged into another order.
class KeywordsViewController : public PresetsDetailView {
    Q_OBJECT

public:
    KeywordsViewController();

    void setValues(const QVariant &values) override;

private:
    QListWidgetItem *add(const QVariantMap &keyword);
    void addKeyword();
    void removeKeywords();
    void keepName(QListWidgetItem *item);
    void tellValues();

    QListWidget *m_list;
};
