// Writing sheets, laying them out and reading them.
#include <gmock/gmock.h>

#include "app/activity/documents/DocPaper.h"
#include "app/activity/documents/DocReader.h"
#include "app/activity/documents/DocsSection.h"
#include "app/activity/documents/studio/SheetStudio.h"
#include "app/activity/documents/studio/SheetTemplates.h"
#include "app/interface/kit/QueltSprites.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/space/pictures/QueltPictureViewer.h"
#include "base/Text.h"
#include "engine/interface/controls/TextField.h"
#include "engine/scene/Scene.h"
#include "tests/support/app/SignedIn.h"

using namespace Quelt::Creator;
using testing::ElementsAre;

namespace {

// Without words the text stays unset, so there is no empty English entry. The id is given later,
// by Sheet.
SheetBlock SheetPart(std::string_view type, std::string_view words = {}) {
  SheetBlock block;
  block.t = type;
  if (!words.empty()) block.text.Set("en", words);
  return block;
}

DocDef Sheet(std::vector<SheetBlock> blocks) {
  DocDef sheet;
  sheet.id = "doc_plan";
  sheet.title.Set("en", "Plan");
  for (SheetBlock& block : blocks) {
    // Ids are given in order, b1, b2 and so on, so the same block can be passed twice and still be
    // told apart.
    block.id = sheet.NewBlockId();
    sheet.blocks.push_back(std::move(block));
  }
  return sheet;
}

// Each word is five characters with its space: 900 words are 4500 characters, more than a page
// holds.
std::string Long(int words) {
  std::string text;
  for (int i = 0; i < words; ++i) text += "word ";
  return text;
}

struct SheetsTest : SignedIn {
  // Which blocks stand on which page: "1 2|3".
  static std::string Pages(const DocPages::View& view) {
    std::vector<std::string> pages;
    for (const auto& blocks : view->sheetPages) {
      std::vector<std::string> ids;
      // The letter before the number is dropped: "b1" is shown as "1".
      for (const SheetBlock* block : blocks) ids.push_back(block->id->substr(1));
      pages.push_back(Text::Join(ids, " "));
    }
    return Text::Join(pages, "|");
  }
  DocDef Create(DocDef sheet) {
    // Without an id the library gives it one, so tests must go on with the sheet that comes back.
    sheet.id.clear();
    return *Wait(QueltDocs::Library().Create(std::move(sheet))).document;
  }
  void Settle() { stage->Run(0.6); }
  void Click(const std::string& path) {
    stage->Click(path);
    Settle();
  }
  std::string Shown(const std::string& path) { return stage->Find(path).Need<Label>().text(); }
};

}  // namespace

TEST(SheetMarkup, IsReadAsItIsMeant) {
  const struct {
    const char *words, *highlight, *rich;
  } cases[]{
      {"**bold** and *it*", "", "<b>bold</b> and <i>it</i>"},
      {"2*3*4 * not *", "", "2*3*4 * not *"},
      {"a\n\n- one\n\u2022 two", "",
       "a\n\n<indent=0%>\u2022 </indent><indent=4%>one</indent>\n<indent=0%>\u2022 </indent><indent=4%>two</indent>"},
      {"<script>", "", "<noparse><</noparse>script>"},
      {"<color=#d33>color</color>", "color", "<color=#d33><mark=#FFD54A4D>color</mark></color>"},
      {"Leave by\nthe gate", "BY the", "Leave <mark=#FFD54A4D>by\nthe</mark> gate"},
      {"a+b", "a+", "<mark=#FFD54A4D>a+</mark>b"},
      {"aaa", "a", "aaa"}};
  // Stars count only when they enclose words, so sums stay as they are. A highlight ignores case,
  // takes a line break for a space, and takes "+" literally. It needs more than one letter: "a"
  // marks nothing in "aaa".
  for (const auto& [words, highlight, rich] : cases) EXPECT_EQ(DocPages::Rich(words, highlight), rich) << words;
  // A colour this long isn't taken for one, so the bracket is shown as plain text.
  EXPECT_EQ(DocPages::Rich("<color=" + std::string(25, 'x') + ">").substr(0, 9), "<noparse>");
  // Tags vanish and a line break becomes a space, but a "<" that opens no tag stays.
  EXPECT_EQ(DocPages::Unstyled("<b>one</b><br>two<size=9> < 3"), "one two < 3");
}

TEST_F(SheetsTest, FillWhatTheyHangOnWithLargeWords) {
  const struct {
    int words;
    Vector2 board;
    float widest;  // of the page, in its own units: a narrow one has large words
  } cases[]{{5, {1000, 1400}, 0.5f * DocPages::PageWidth},
            {200, {1000, 1400}, 0.95f * DocPages::PageWidth},
            {5, {2000, 1000}, 0.5f * DocPages::PageWidth},
            {200, {2000, 1000}, 2 * DocPages::PageWidth}};
  // A page with few words gets narrower and is then scaled up to the board. Five words stay under
  // half the usual width, so on a board 1000 wide they appear more than twice as large as on a
  // full page.
  for (const auto& [words, board, widest] : cases) {
    Box& host = CreatorUI::Canvas("Board", 1).node().AddChild("Area").Need<Box>();
    host.SetSize(board);
    const DocPages::View view = DocPages::Layout(Sheet({SheetPart(SheetBlock::Text, Long(words))}), "en");
    const Box& page = DocPages::Draw(host, view, 1, {.fit = true, .afar = true});
    EXPECT_LT(page.width(), widest) << words << " on " << board.x;
    EXPECT_NEAR(page.width() * page.node().localScale().x, board.x, 1) << "nothing is left at its sides";
    EXPECT_NEAR(page.height() * page.node().localScale().y, board.y, 1);
    // The words, wrapped at the width inside the margin, must still fit into the height of the
    // page.
    EXPECT_LT(page.node().Below<Label>()->Preferred(page.width() - DocPages::Margin).y, page.height());
  }
}

TEST_F(SheetsTest, AreReadInSectionsAndStandOnPages) {
  const SheetBlock text = SheetPart(SheetBlock::Text, "Go."), rest = SheetPart(SheetBlock::PageBreak);
  const struct {
    std::vector<SheetBlock> blocks;
    const char* pages;
  } cases[]{{{}, ""},
            {{text, text}, "1 2"},
            {{rest, text, rest, rest, text, rest}, "2|5"},
            {{text, SheetPart("film"), text}, "1|3"},
            {{text, SheetPart(SheetBlock::Text, Long(900)), text}, "1|2|3"}};
  // Breaks at the start, at the end or in a row make no empty pages, though they use up ids: hence
  // "2|5". The "film" stands on no page but parts its neighbours. A text too long for a page gets
  // one to itself.
  for (const auto& [blocks, pages] : cases) EXPECT_EQ(Pages(DocPages::Layout(Sheet(blocks), "en")), pages);
  const DocPages::View tall = DocPages::Layout(Sheet({SheetPart(SheetBlock::Text, Long(900)), text}), "en");
  // Pages are counted from 1. Only the page with the long text grows; the next has the usual
  // height.
  EXPECT_GT(tall->PageHeight(1), DocPages::PageHeight(false)) << "the paper is as long as its text";
  EXPECT_EQ(tall->PageHeight(2), DocPages::PageHeight(false));

  DocDef sheet = Sheet({text, SheetPart(SheetBlock::Heading, "Fire"), text, text});
  // Its words are left out of the count, so the first section has 0 words to read.
  sheet.blocks[0].countsAsRead = false;
  sheet.blocks[2].clue = "the gate";
  sheet.blocks[3].clue = "the key";
  const DocPages::View view = DocPages::Layout(sheet, "en");
  // A heading begins a new section. What stands before the first one belongs to a section named
  // after the sheet.
  ASSERT_EQ(view->sections.size(), 2u);
  EXPECT_EQ(view->sections[0].title, "Plan");
  EXPECT_EQ(view->sections[0].words, 0);
  // The heading's own words are part of the section's text.
  EXPECT_EQ(view->sections[1].text, "Fire\nGo.\nGo.");
  EXPECT_EQ(view->sections[1].clues.size(), 2u);
}

TEST_F(SheetsTest, WhatWasMeasuredOnceKeepsItsHeight) {
  DocDef sheet = Sheet({SheetPart(SheetBlock::Text, Long(30)), SheetPart(SheetBlock::Heading, "Fire")});
  const DocPages::View before = DocPages::Layout(sheet, "en");
  sheet.blocks.insert(sheet.blocks.begin(), SheetPart(SheetBlock::Text, Long(300)));
  // The new block went in without an id. It needs one that neither of the others has, since
  // heights are carried over from the layout before.
  sheet.blocks[0].id = "b9";
  // This is the heading, pushed from index 1 to 2. Its id is the same but its words aren't, so its
  // old height must not be used again.
  sheet.blocks[2].text.Set("en", Long(40));
  const DocPages::View after = DocPages::Layout(sheet, "en", before), fresh = DocPages::Layout(sheet, "en");
  // Carrying heights over may save work but must not change the result: a layout from nothing
  // gives the same.
  EXPECT_EQ(after->heights, fresh->heights);
}

TEST_F(SheetsTest, AreWrittenFromATemplateAndKept) {
  QueltLibrary::Open("documents");
  ASSERT_TRUE(Until([&] { return QueltDocs::Library().MineRead(); }));
  Settle();
  Click("Empty/docs.newSheet");
  stage->Find("QueltNewDoc/Card/Body/Field").Below<TextField>()->SetText(" Fire drill ");
  Click("QueltNewDoc/Card/Body/Template/Row/Choice1");
  Click("QueltNewDoc/Card/Footer/docs.new.create");
  ASSERT_TRUE(Until([&] { return stage->Has("QueltSheetStudio"); }));
  Settle();
  const std::string id = QueltDocs::Library().Mine()[0].id;
  EXPECT_EQ(QueltDocs::Library().FindMine(id)->blocks.size(), 4u);
  // The chosen block decides where the next one goes: the steps land right behind the heading, at
  // index 1.
  Click("Preview/Page/Blocks/Heading");
  Click("Add_steps");
  stage->Find("Step0").Below<TextField>()->StartTyping();
  stage->Type(" now");  // and the cursor stays there
  const auto kept = [&] { return QueltDocs::Library().FindMine(id)->blocks; };
  // The words are kept while the cursor is still in the field; nobody has to leave it or press
  // Enter first.
  ASSERT_TRUE(Until([&] { return kept().size() == 5 && kept()[1].items[0].In("en").ends_with(" now"); }));
  // Ids follow the order of making, not the place: the template used b1 to b4, so the second block
  // is b5.
  EXPECT_EQ(kept()[1].id, "b5");
  stage->Press(Key::Enter);
  Settle();
  Click("Undo");
  Click("Undo");
  // Two steps back, and the added block is gone from what is kept, too.
  EXPECT_TRUE(Until([&] { return kept().size() == 4; }));
  // A template would replace what is there, so it asks first. Cancelling leaves the four blocks,
  // confirming puts the questions in.
  Click("Template_faq");
  Click("QueltPopup/Blocker/Panel/Buttons/CancelButton");
  EXPECT_EQ(kept().size(), 4u);
  Click("Template_faq");
  Click("QueltPopup/Blocker/Panel/Buttons/ConfirmButton");
  EXPECT_TRUE(Until([&] { return kept()[1].t == SheetBlock::Text && kept()[1].text.Get().starts_with("**"); }));
}

TEST_F(SheetsTest, AWordIsFoundWhereItStands) {
  const SheetBlock rest = SheetPart(SheetBlock::PageBreak), gate = SheetPart(SheetBlock::Text, "Leave by the Gate.");
  std::vector<SheetBlock> blocks;
  for (int page = 1; page <= 5; ++page) {
    blocks.push_back(SheetPart(SheetBlock::Heading, "Part " + std::to_string(page)));
    // Only pages 2 and 4 have the words, so each jump between matches can be told from an ordinary
    // turn of the page.
    if (page == 2 || page == 4) blocks.push_back(gate);
    blocks.push_back(rest);
  }
  const DocDef sheet = Create(Sheet(blocks));
  std::vector<int> turned, searched;
  QueltDocs::Searched->Listen(Action<const std::string&, const std::string&, int>(
      [&](const std::string&, const std::string&, int hits) { searched.push_back(hits); }));
  DocReader::Open(sheet.Ref(), 1, Action<int>([&](int page) { turned.push_back(page); }), "by the GATE");
  // The window is there before its page is drawn, so both are waited for.
  ASSERT_TRUE(Until([&] { return stage->Has("QueltDocReader") && stage->Find("QueltDocReader").Find("Blocks"); }));
  Settle();
  // Both places are counted in one search, though the case differs.
  EXPECT_THAT(searched, ElementsAre(2));
  Click("NextMatch");
  Click("NextMatch");
  Click("PrevMatch");
  // Opening goes to the first match on page 2, although page 1 was asked for. Then Next goes to 4
  // and round to 2, and Prev goes back round to 4.
  EXPECT_THAT(turned, ElementsAre(2, 4, 2, 4));
  QueltPictureViewer::Show(Quelt::UI::QueltSprites::Circle(64));
  stage->Press(Key::Left);  // a picture lies over the page
  QueltPictureViewer::Close();
  Settle();
  EXPECT_EQ(turned.back(), 4);
  stage->Press(Key::Right);
  stage->Press(Key::Right);  // it is the last
  Settle();
  EXPECT_EQ(turned.back(), 5);
  Click("Section_s1");
  EXPECT_EQ(turned.back(), 1);
  stage->Drag("PageScroll", {-300, 10});
  Settle();
  EXPECT_EQ(turned.back(), 2);
  DocPaper& paper = *stage->Find("PageScroll").Get<DocPaper>();
  // Each click multiplies by 1.25, and 1.25 times 1.25 is 1.5625.
  for (float zoom : {1.25f, 1.5625f}) {
    Click("ZoomIn");
    EXPECT_FLOAT_EQ(paper.zoom(), zoom);
  }
  // The same drag turned the page above, when it wasn't enlarged.
  stage->Drag("PageScroll", {-300, 10});  // that moves the page
  Settle();
  EXPECT_EQ(turned.back(), 2);
  DocReader::Close();
  EXPECT_FALSE(DocReader::IsOpen());
}

// A page is longer than its window: its end comes into view by dragging, and counts as read only then.
TEST_F(SheetsTest, APageIsReadDownToItsEnd) {
  const DocDef sheet =
      Create(Sheet({SheetPart(SheetBlock::Heading, "First"), SheetPart(SheetBlock::Text, Long(130)),
                    SheetPart(SheetBlock::Heading, "Last"), SheetPart(SheetBlock::Text, "The code.")}));
  DocReader::Open(sheet.Ref());
  ASSERT_TRUE(Until([&] { return stage->Has("QueltDocReader") && stage->Find("QueltDocReader").Find("Blocks"); }));
  // Time alone isn't enough: after 20 seconds only the first of the two sections is read, which
  // makes 50.
  stage->Run(20);
  EXPECT_EQ(QueltDocs::ReadShare(sheet.Ref()), 50) << "the last part has never been in view";
  // Nearly straight up, so the page moves and isn't turned.
  for (int i = 0; i < 3; ++i) stage->Drag("PageScroll", {5, 250});
  stage->Run(10);
  EXPECT_EQ(QueltDocs::ReadShare(sheet.Ref()), 100);

  // A window that becomes lower shows the page from its top: what was in view before doesn't count.
  Box& card = *stage->Find("QueltDocReader/Card").Get<Box>();
  card.SetSize({card.width(), card.height() * 0.7f});
  stage->Run(0.2);
  // The end had been in view, but how far one has seen starts again with the new height.
  EXPECT_LT(stage->Find("PageScroll").Get<DocPaper>()->SeenTo(), 0.9f);
  DocReader::Close();
}

TEST_F(SheetsTest, WhatOneWritesIsLookedAtWithoutBeingRead) {
  DocReader::Preview(DocPages::Layout(Sheet({SheetPart(SheetBlock::Text, "Go.")}), "en"), 9);
  stage->Run(5);
  EXPECT_TRUE(DocReader::IsOpen());
  // Five seconds would be time to read two letters, but a preview leaves no trace in the share.
  EXPECT_EQ(QueltDocs::ReadShare("sheet:doc_plan"), 0);
  QueltDocs::Open("sheet:doc_gone", 1);
  // The reader was still showing the preview. Its blocks must go, or they would pass for the sheet
  // that was asked for.
  EXPECT_TRUE(Until([&] { return !Scenes::Kept().Find("PageScroll")->Find("Blocks"); })) << "it can't be had";
  DocReader::Close();
}
