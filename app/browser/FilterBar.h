#pragma once

#include "KXView.h"

class SearchField;

// Stands above the thumbnails while a filter hides some of them, says which, and ends it. A filter stays on
// from folder to folder, and its search field is empty.
class FilterBar : public KXView {
    Q_OBJECT
public:
    FilterBar(SearchField &field, QWidget *parent);

private:
    void paintEvent(QPaintEvent *event) override;
};
