#pragma once

#include <functional>
#include <optional>

#include <QBasicTimer>
#include <QTextObjectInterface>

#include "GrowingTextField.h"

class QMenu;

// What a pill in a text stands for.
struct KXToken {
    QString title;
    int label = 0; // its colour, one of KXFinderLabel's
    QVariant representedObject = {}; // the owner's own, of the types of a property list

    bool operator==(const KXToken &) const = default;
};

// A text field whose words turn into pills at a comma or semicolon. They keep what they stand for when they
// are copied, dragged or undone, and a double click makes them a word again. The field is as high as its
// rows.
class KXTokenField : public GrowingTextField, private QTextObjectInterface {
    Q_OBJECT
    Q_INTERFACES(QTextObjectInterface)

public:
    explicit KXTokenField(QWidget *parent = nullptr);

    // What is still being typed counts, and so does what lies behind the first few hundred, which aren't
    // shown.
    QList<KXToken> tokens() const;
    void setTokens(const QList<KXToken> &tokens);

    // Makes the token for a word. Without it words stay text between the tokens, and such a text is a token
    // that represents nothing.
    std::function<KXToken(const QString &word)> tokenForWord;

    // Fills the menu that opens when a token is held, or clicked with the right button. The menu may put
    // another token in its place.
    using Replace = std::function<void(const KXToken &)>;
    std::function<void(QMenu &menu, const KXToken &token, const Replace &replace)> fillMenu;

    // As if the user left the field. For owners that are about to show something else in it.
    void finishEditing();

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;

Q_SIGNALS:
    // The user has left the field, pressed Return or used a token's menu, and the tokens are others than
    // before.
    void tokensEdited();

private:
    QSizeF intrinsicSize(QTextDocument *document, int position, const QTextFormat &format) override;
    void drawObject(QPainter *painter, const QRectF &rect, QTextDocument *document, int position,
        const QTextFormat &format) override;

    int titleWidth(const KXToken &token) const;
    QRectF pillAround(const QRectF &letters) const;
    void draw(QPainter &painter, const QRectF &rect, const KXToken &token, const QColor &fill,
        const QColor &title) const;

    void changeEvent(QEvent *event) override;
    void paintEvent(QPaintEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void inputMethodEvent(QInputMethodEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void mouseDoubleClickEvent(QMouseEvent *event) override;
    void contextMenuEvent(QContextMenuEvent *event) override;
    void timerEvent(QTimerEvent *event) override;
    void focusOutEvent(QFocusEvent *event) override;
    bool canInsertFromMimeData(const QMimeData *source) const override;
    QMimeData *createMimeDataFromSelection() const override;
    void insertFromMimeData(const QMimeData *source) override;

    std::optional<KXToken> tokenAt(int position) const;
    std::optional<int> tokenUnder(const QPoint &point) const;
    QRectF tokenRect(int position) const;
    QList<KXToken> tokensBetween(int start, int end) const;
    QList<KXToken> tokensOfText(const QString &text) const;
    bool isInSelection(int position) const;
    QTextCursor selection(int start, int end) const;
    void insert(QTextCursor &cursor, const KXToken &token);
    void clearText();
    void formatLines();
    void makeTokens();
    bool openMenu(int position);
    bool moveByWord(const QKeyEvent &event);
    void keepSelectedToken();
    int wordEnd(QTextCursor cursor, int step) const;

    QList<KXToken> m_known; // what the owner knows of
    QList<KXToken> m_hidden;
    std::optional<QTextCursor> m_pressed; // what a click selects
    QPoint m_pressedAt;
    QBasicTimer m_hold;
};
