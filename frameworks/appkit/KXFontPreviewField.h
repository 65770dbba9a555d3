#pragma once

#include <QPushButton>

// A button that shows a font by its name and size, written in it. Its owner answers clicked() with choose(),
// or not.
class KXFontPreviewField : public QPushButton {
    Q_OBJECT

public:
    struct Look {
        bool showsPointSize = true;
        bool showsFontFace = false; // "Bold", after the family
        bool drawsFontWithFixedSize = true; // large fonts keep to the field
    };

    explicit KXFontPreviewField(QWidget *parent = nullptr);

    void setLook(const Look &look);

    QFont selectedFont() const { return m_font; }
    void setSelectedFont(const QFont &font);

    // Opens a panel. What is chosen there counts at once; cancelling brings the old choice back.
    void choose();

Q_SIGNALS:
    void fontChosen(const QFont &font);

private:
    QFont m_font;
    Look m_look;
};
