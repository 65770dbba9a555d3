#pragma once

#include <map>
#include <optional>

#include "ValueEditor.h"

#include <QWidget>

// Titles at the left, values at the right. Values that can be changed stand in fields, which are kept from
// image to image. The line between the columns can be dragged.
class ExifTableView : public QWidget {
    Q_OBJECT

public:
    explicit ExifTableView(QWidget *parent = nullptr);

    // What the user is typing stays.
    void setItems(const std::vector<TagItem> &items);
    // As if the user left the field.
    void finishEditing();
    // Hands over the text that the user is in the middle of.
    void keepTyping();
    // It has the cursor, and the image shown takes no such value.
    bool isIdle(const QWidget *field) const;

    void setTitleWidth(int width);

Q_SIGNALS:
    void edited(const TagItem &item, const QVariant &value);
    void typed(const TagItem &item, const QVariant &value); // so far
    void typingTakenBack(); // what was handed over shall be as if nobody had typed
    void titleWidthDragged(int width);

private:
    struct Editor {
        ValueEditor control;
        TagItem item;
        QVariant shown; // as the control has it
        std::optional<QVariant> beforeTyping = {}; // once a part of it was handed over
    };
    struct Row {
        TagItem item;
        Editor *editor = nullptr; // none for a fact
        QRect title = {};
        QRect value = {};
    };

    std::vector<TagItem> withCursor(std::vector<TagItem> items) const;
    bool hasCursor(const Editor &editor) const;
    Editor &editorFor(const TagItem &item);
    void show(Editor &editor, const TagItem &item);
    void finished(Editor &editor);

    void placeRows();
    int placeRow(Row &row, int top);
    int titleWidth() const;
    int heightOfText(const QString &text, int width) const;
    bool isOverLine(const QPoint &point) const;

    bool event(QEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
    void paintEvent(QPaintEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;

    std::vector<Row> m_rows;
    std::map<QString, Editor> m_editors; // by title
    int m_chosenTitleWidth = 0; // none yet
    bool m_isLineHeld = false;
};
