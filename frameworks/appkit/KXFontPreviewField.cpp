#include "KXFontPreviewField.h"

#include <QApplication>
#include <QFontDatabase>
#include <QFontDialog>

KXFontPreviewField::KXFontPreviewField(QWidget *parent)
    : QPushButton(parent)
{
}

void KXFontPreviewField::setSelectedFont(const QFont &font)
{
    m_font = font;
    QFont shown = font;
    if (m_look.drawsFontWithFixedSize)
        shown.setPointSizeF(QApplication::font().pointSizeF());
    setFont(shown);
    QStringList words{font.family()};
    if (m_look.showsFontFace)
        words << QFontDatabase::styleString(font);
    if (m_look.showsPointSize)
        words << QString::number(qRound(font.pointSizeF()));
    setText(words.join(' ').replace('&', "&&"));
}

void KXFontPreviewField::setLook(const Look &look)
{
    m_look = look;
    setSelectedFont(m_font);
}

void KXFontPreviewField::choose()
{
    auto *panel = new QFontDialog(m_font, this);
    panel->setAttribute(Qt::WA_DeleteOnClose);
    connect(panel, &QFontDialog::currentFontChanged, this, &KXFontPreviewField::fontChosen);
    connect(panel, &QDialog::rejected, this, [this, old = m_font] { Q_EMIT fontChosen(old); });
    panel->open();
}
