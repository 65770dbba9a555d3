#pragma once

#include <QPushButton>

// A button that shows a font by its name and size, written in it. Its owner answers clicked() with choose(),
// or not.
class KXFontPreviewField : public QPushButton {
    Q_OBJECT

public:
    explicit KXFontPreviewField(QWidget *parent = nullptr);

    QFont selectedFont() const { return m_font; }
    void setSelectedFont(const QFont &font);

    // Opens a panel. What is chosen there counts at once; cancelling brings the old choice back.
    void choose();

Q_SIGNALS:
    void fontChosen(const QFont &font);

private:
    QFont m_font;
};
