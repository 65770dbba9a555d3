#include "KXTokenField.h"
#include "KXFinderLabel.h"
#include "support.h"

#include <QApplication>
#include <QClipboard>
#include <QMenu>
#include <QMimeData>
#include <QTest>

using testing::ElementsAre;

namespace {

class KXTokenFieldTest : public testing::Test {
protected:
    KXTokenFieldTest()
    {
        m_field.tokenForWord = [](const QString &word) {
            return KXToken{word, KXFinderLabel::labelForLocalizedName(word)};
        };
        QObject::connect(&m_field, &KXTokenField::tokensEdited, &m_field, [this] { ++m_edits; });
        m_field.resize(300, 60);
        m_field.show();
        QApplication::setActiveWindow(&m_field);
        m_field.setFocus();
    }

    // In the middle of a token, which begins where the cursor would stand.
    QPoint middleOf(int position)
    {
        QTextCursor cursor = m_field.textCursor();
        cursor.setPosition(position);
        return m_field.cursorRect(cursor).center() + QPoint(12, 0);
    }

    KXTokenField m_field;
    int m_edits = 0;
};

const KXToken red{"Red", 6};
const KXToken sea{"sea"};

} // namespace

TEST_F(KXTokenFieldTest, MakesTokensOfWordsAndUndoesIt)
{
    QTest::keyClicks(&m_field, "Red,  sea ,,");
    EXPECT_EQ(m_field.toPlainText(), QString(2, QChar::ObjectReplacementCharacter));
    EXPECT_EQ(m_edits, 0);
    QTest::keyClicks(&m_field, "sun");
    QTest::keyClick(&m_field, Qt::Key_Return);
    EXPECT_THAT(m_field.tokens(), ElementsAre(red, sea, KXToken{"sun"}));
    EXPECT_EQ(m_edits, 1);
    m_field.finishEditing();
    EXPECT_EQ(m_edits, 1);

    m_field.selectAll();
    QTest::keyClick(&m_field, Qt::Key_Delete);
    EXPECT_TRUE(m_field.tokens().isEmpty());
    m_field.undo();
    EXPECT_THAT(m_field.tokens(), ElementsAre(red, sea, KXToken{"sun"}));
}

TEST_F(KXTokenFieldTest, LeavesUndoingToItsOwnerOnceEditingIsFinished)
{
    QTest::keyClicks(&m_field, "Red,");
    EXPECT_TRUE(m_field.document()->isUndoAvailable());
    m_field.finishEditing();
    EXPECT_FALSE(m_field.document()->isUndoAvailable());
}

TEST_F(KXTokenFieldTest, DeletesOneWordOrToken)
{
    QTest::keyClicks(&m_field, "Red,sea,two words");
    const auto deleteWord = [this] { QTest::keyClick(&m_field, Qt::Key_Backspace, Qt::ControlModifier); };
    deleteWord();
    EXPECT_THAT(m_field.tokens(), ElementsAre(red, sea, KXToken{"two"}));
    deleteWord();
    EXPECT_THAT(m_field.tokens(), ElementsAre(red, sea));
    deleteWord();
    EXPECT_THAT(m_field.tokens(), ElementsAre(red));
}

TEST_F(KXTokenFieldTest, CopiesWhatTokensStandFor)
{
    const KXToken known{"Sea", 4, QVariantMap{{"tag", 7}}};
    m_field.setTokens({red, known});
    m_field.selectAll();
    m_field.copy();
    EXPECT_EQ(QApplication::clipboard()->text(), "Red, Sea");
    KXTokenField other;
    other.paste();
    EXPECT_THAT(other.tokens(), ElementsAre(red, known));

    QApplication::clipboard()->setText("sea\nsun, sand");
    other.setTokens({});
    other.paste();
    EXPECT_THAT(other.tokens(), ElementsAre(sea, KXToken{"sun"}, KXToken{"sand"}));

    auto *foreign = new QMimeData;
    foreign->setData("application/x-vosk-tokens", "no tokens");
    QApplication::clipboard()->setMimeData(foreign);
    other.paste();
    EXPECT_EQ(other.tokens().size(), 3);
}

TEST_F(KXTokenFieldTest, KeepsTextBetweenTokensWhereWordsStayText)
{
    const KXToken name{"Name", 0, QVariantMap{{"format", "%n"}}};
    m_field.tokenForWord = nullptr;
    m_field.setTokens({name, {" - "}, name});
    m_field.moveCursor(QTextCursor::End);
    QTest::keyClicks(&m_field, "a,b ");
    EXPECT_THAT(m_field.tokens(), ElementsAre(name, KXToken{" - "}, name, KXToken{"a,b "}));
}

TEST_F(KXTokenFieldTest, ShowsTheFirstOfVeryManyTokensAndKeepsTheRest)
{
    QList<KXToken> tokens;
    for (int i = 0; i < 100'000; ++i)
        tokens.append({QString::number(i)});
    m_field.setTokens(tokens);
    EXPECT_LT(m_field.document()->characterCount(), 1000);
    EXPECT_TRUE(m_field.tokens() == tokens);
    m_field.moveCursor(QTextCursor::Start);
    QTest::keyClicks(&m_field, "sea,");
    tokens.prepend(sea);
    EXPECT_TRUE(m_field.tokens() == tokens);
}

TEST_F(KXTokenFieldTest, OpensTheMenuOfATokenThatIsHeld)
{
    QString opened;
    m_field.fillMenu = [&](QMenu &menu, const KXToken &token, const KXTokenField::Replace &replace) {
        opened = token.title;
        menu.addAction("Green");
        replace({token.title, 2});
    };
    m_field.setTokens({red, sea});
    QTest::mousePress(m_field.viewport(), Qt::LeftButton, {}, middleOf(1));
    EXPECT_EQ(m_field.textCursor().selectionStart(), 1);
    EXPECT_EQ(m_field.textCursor().selectionEnd(), 2);
    EXPECT_TRUE(waitFor([&] { return opened == "sea"; }));
    EXPECT_THAT(m_field.tokens(), ElementsAre(red, KXToken{"sea", 2}));
    EXPECT_EQ(m_edits, 1);
}

TEST_F(KXTokenFieldTest, AddsAWordBehindTheClickedToken)
{
    m_field.setTokens({red, sea});
    QTest::mouseClick(m_field.viewport(), Qt::LeftButton, {}, middleOf(0));
    QTest::keyClicks(&m_field, "sun,");
    EXPECT_THAT(m_field.tokens(), ElementsAre(red, KXToken{"sun"}, sea));
    QTest::mouseClick(m_field.viewport(), Qt::LeftButton, {}, middleOf(0));
    QTest::keyClick(&m_field, Qt::Key_Delete);
    EXPECT_THAT(m_field.tokens(), ElementsAre(KXToken{"sun"}, sea));

    QTest::mouseClick(m_field.viewport(), Qt::LeftButton, {}, middleOf(0));
    QInputMethodEvent accented;
    accented.setCommitString("été");
    QApplication::sendEvent(&m_field, &accented);
    EXPECT_THAT(m_field.tokens(), ElementsAre(KXToken{"sun"}, KXToken{"été"}, sea));
}

TEST_F(KXTokenFieldTest, LetsATokenBeRenamedAndKeepItsColor)
{
    m_field.setTokens({sea, {"Trip", 4}});
    const QPoint trip = middleOf(1);
    QTest::mouseClick(m_field.viewport(), Qt::LeftButton, {}, trip);
    QTest::mouseDClick(m_field.viewport(), Qt::LeftButton, {}, trip);
    EXPECT_EQ(m_field.textCursor().selectedText(), "Trip");
    QTest::keyClicks(&m_field, "Journey");
    m_field.finishEditing();
    EXPECT_THAT(m_field.tokens(), ElementsAre(sea, KXToken{"Journey", 4}));

    // Laid out as a text, an endless one would keep everybody waiting.
    m_field.setTokens({{QString(300, 'W')}});
    QTest::mouseDClick(m_field.viewport(), Qt::LeftButton, {}, middleOf(0));
    EXPECT_EQ(m_field.toPlainText().size(), 1);
}
