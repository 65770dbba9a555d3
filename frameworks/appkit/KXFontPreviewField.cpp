#include "KXFontPreviewField.h"

#include <QFontDialog>

KXFontPreviewField::KXFontPreviewField(QWidget *parent)
    : QPushButton(parent)
{
}

void KXFontPreviewField::setSelectedFont(const QFont &font)
{
    m_font = font;
    // Large fonts keep to the field.
    QFont shown = font;
    shown.setPointSizeF(window()->font().pointSizeF());
    setFont(shown);
    setText(font.family().replace('&', "&&") + ' ' + QString::number(qRound(font.pointSizeF())));
}

void KXFontPreviewField::choose()
{
    auto *panel = new QFontDialog(m_font, this);
    panel->setAttribute(Qt::WA_DeleteOnClose);
    connect(panel, &QFontDialog::currentFontChanged, this, &KXFontPreviewField::fontChosen);
    connect(panel, &QDialog::rejected, this, [this, old = m_font] { Q_EMIT fontChosen(old); });
    panel->open();
}
