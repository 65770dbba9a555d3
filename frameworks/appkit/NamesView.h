#pragma once

#include <QAbstractItemView>

// A view of names in which Tab goes on from the one that is edited to the next control. Qt's own views edit
// the next name, and the last one again and again.
template <typename View> class NamesView : public View {
public:
    using View::View;

protected:
    void closeEditor(QWidget *editor, QAbstractItemDelegate::EndEditHint hint) override
    {
        const bool isForward = hint == QAbstractItemDelegate::EditNextItem;
        if (!isForward && hint != QAbstractItemDelegate::EditPreviousItem)
            return View::closeEditor(editor, hint);
        View::closeEditor(editor, QAbstractItemDelegate::NoHint);
        View::focusNextPrevChild(isForward);
    }
};
