#include "ExifTextField.h"
#include "support.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QMimeData>
#include <QTest>

TEST(ExifTextField, PastesTextAndNothingElse)
{
    ExifTextField field;
    QGuiApplication::clipboard()->setMimeData(new QMimeData);
    QTest::keyClick(&field, Qt::Key_V, Qt::ControlModifier);
    QGuiApplication::clipboard()->setText("<b>Alps</b>");
    QTest::keyClick(&field, Qt::Key_V, Qt::ControlModifier);
    EXPECT_EQ(field.toPlainText(), "<b>Alps</b>");
}

// Or the first undo in a new field does nothing, and what it took back comes only with the second redo.
TEST(ExifTextField, HasNothingToUndoBeforeAnythingIsTyped)
{
    const ExifTextField field;
    EXPECT_FALSE(field.document()->isUndoAvailable());
}
