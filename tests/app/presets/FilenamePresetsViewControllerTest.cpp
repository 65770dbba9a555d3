#include "FilenamePresetsViewController.h"
#include "NamePatternField.h"
#include "support.h"

#include <QLineEdit>
#include <QTest>

using Presets = FilenamePresetsController;

TEST(FilenamePresetsViewController, PutsNamesTogetherFromTokensAndTexts)
{
    FilenamePresetsViewController view(FilenamePresetsViewController::OfFiles);
    QVariantMap values;
    QObject::connect(
        &view, &PresetsDetailView::valuesChanged, [&](const QVariant &changed) { values = changed.toMap(); });
    view.setValues(QVariantMap{{"tokens", QVariantList{Presets::token(Presets::Token::Name)}}});
    EXPECT_TRUE(values.isEmpty()); // nothing that the user did
    view.show();

    const auto fields = view.findChildren<NamePatternField *>();
    NamePatternField *pattern = fields[0], *palette = fields[1];
    const auto click = [&](const QString &part) {
        const QListWidgetItem *item = palette->findItems(part, Qt::MatchExactly).value(0);
        QTest::mouseClick(palette->viewport(), Qt::LeftButton, {}, palette->visualItemRect(item).center());
    };
    click("Text");
    auto *editor = pattern->findChild<QLineEdit *>();
    ASSERT_TRUE(editor);
    QTest::keyClicks(editor, "_x");
    QTest::keyClick(editor, Qt::Key_Return);
    QCoreApplication::processEvents();
    click("Counter");
    EXPECT_EQ(Presets::formatForPreset(values), "%n_x%c");
    QTest::keyClick(pattern, Qt::Key_Backspace);
    EXPECT_EQ(Presets::formatForPreset(values), "%n_x");
}
