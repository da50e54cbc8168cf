// Things in a space that show documents.
#include "app/activity/conditions/TaskConditions.h"
#include "app/activity/documents/DocReader.h"
#include "app/activity/documents/QueltDocBoard.h"
#include "app/activity/documents/QueltDocs.h"
#include "app/activity/results/NewSession.h"
#include "app/activity/screens/ScreenFace.h"
#include "app/classroom/boards/QueltWhiteboard.h"
#include "app/people/pointing/QueltInteractable.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/space/elements/QueltRecords.h"
#include "tests/support/app/LearnersTest.h"

using namespace Quelt::Creator;
using namespace std::string_literals;
using Quelt::Whiteboard::QueltWhiteboard;
using Net = QueltCreatorNet;

namespace {

// Open has to run first: it fills board, which Ask and the tests then use directly.
struct DocBoardsTest : LearnersTest {
  Ref<QueltDocBoard> board;

  // A sheet of three pages on the lamp.
  void Open(DocBoardBlock block) {
    DocDef sheet;
    sheet.title.Set("en", "Plan");
    // Two page breaks between three headings make three pages. Each block is added before its id
    // is built from the new size, so the ids run from b1 to b5.
    for (const char* type : {"heading", "pagebreak", "heading", "pagebreak", "heading"}) {
      sheet.blocks.emplace_back();
      sheet.blocks.back().t = type;
      sheet.blocks.back().id = "b" + std::to_string(sheet.blocks.size());
    }
    Enter();
    auto made = QueltDocs::Library().Create(sheet);
    // The block needs the reference of the stored sheet, so the sheet must exist before the level
    // is written. A document the caller put into block is replaced.
    ASSERT_TRUE(Until([&] { return made.Done(); }));
    ASSERT_TRUE(made.Result().document);
    block.doc = made.Result().document->Ref();
    TP level = Level();
    level.Lumieres[0].properties = WriteJson({{"docboard", Record::ToTree(block, Record::Blocks)}});
    Furnish(level);
    ASSERT_TRUE(Until([&] { return maker->IsSceneFullyLoaded && !QueltDocBoard::Present().empty(); }));
    board = Ref(*QueltDocBoard::Present()[0]);
  }
  // Sends a wish for a page as another player's device does, then lets it arrive. more is raw JSON
  // placed before the closing brace, so it must bring its own leading comma.
  void Ask(Guest& guest, int page, const std::string& more = {}) {
    const std::string wish = R"({"id":")" + board->Id() + R"(","page":)" + std::to_string(page) + more + "}";
    guest.client->post.RaiseTo(Net::Me()->actor, 70, RoomList{"docs.turn", wish});
    CatchUp();
  }
};

}  // namespace

TEST_F(DocBoardsTest, APageIsTurnedForEverybodyByThoseWhoMay) {
  Open({.reader = false});
  ASSERT_TRUE(Until([&] { return board->PageCount() == 3; }));
  // With reader = false a use turns the page instead of opening the reader: 1 becomes 2 here, and
  // further down 3 goes round to 1.
  board->Use();
  EXPECT_EQ(board->Page(), 2);
  EXPECT_EQ(QueltDocs::Given().size(), 1u);
  Guest& lena = Come("lena");
  Ask(lena, 3);
  EXPECT_TRUE(Until([&] { return board->Page() == 3; }));
  board->Use();
  EXPECT_EQ(board->Page(), 1);
  QueltRecords::Change(*board, [](DocBoardBlock& block) { block.turners = DocBoardBlock::TurnEditors; });
  ASSERT_TRUE(Until([&] { return board->block().turners == DocBoardBlock::TurnEditors; }));
  // With nobody here who leads, everybody may turn it.
  Net::SetInfo(Net::Me(), "hs", "True");  // as the service says it, until that takes it back
  (*Net::PlayerChanged)(Net::Me(), {{"hs", "True"}});
  // The same wish was granted before turners changed; now the page has to stay at 1. Ask has
  // already let it arrive, so no wait is needed.
  Ask(lena, 3);
  EXPECT_EQ(board->Page(), 1);
  // Nobody knows yet how many pages that has.
  board->ShowFromScript("sheet:doc_gone", 7);
  ASSERT_TRUE(Until([&] { return board->Doc() == "sheet:doc_gone" && board->PageCount() == 0; }));
  // With a page count of 0 there is no last page to go round at, so a use must leave 7 alone
  // rather than fall back to 1.
  board->Use();
  EXPECT_EQ(board->Page(), 7);
}

// What a learner pressed while her line was down arrives once it is back.
TEST_F(DocBoardsTest, NobodyTurnsItBackWhoHasNotSeenWhereItStands) {
  Open({.reader = false});
  ASSERT_TRUE(Until([&] { return board->PageCount() == 3; }));
  Guest& lena = Come("lena");
  const std::string sheet = R"(,"doc":")" + board->Doc() + R"(","from":)";
  board->Turn(2);
  board->Turn(3);  // before the room has said anything
  ASSERT_TRUE(Until([&] { return board->Page() == 3; }));
  // The board stands at 3 and from holds only 1, so the wish is dropped.
  Ask(lena, 2, sheet + "[1]");
  EXPECT_EQ(board->Page(), 3);
  Ask(lena, 1, R"(,"doc":"pdf:12","from":[3])");
  EXPECT_EQ(board->Page(), 3) << "she looked at another document";
  // Now doc is the board's document and from contains 3, where it stands, so page 2 is granted.
  Ask(lena, 2, sheet + "[1,3]");
  EXPECT_EQ(board->Page(), 2);
}

// Runs the test below once with a shared page and once with a page of one's own; what is expected
// differs only in its last check.
struct DocBoardsPages : DocBoardsTest, testing::WithParamInterface<const char*> {};
INSTANTIATE_TEST_SUITE_P(All, DocBoardsPages, testing::Values(DocBoardBlock::Everyone, DocBoardBlock::OnlyMe));

TEST_P(DocBoardsPages, AreKeptUntilAnotherDocumentComes) {
  Open({.pagesFor = GetParam()});
  ASSERT_TRUE(Until([&] { return board->PageCount() == 3; }));
  board->Turn(3);
  QueltRecords::Change(*board, [](DocBoardBlock& block) { block.kit = false; });
  ASSERT_TRUE(Until([&] { return !board->block().kit; }));
  EXPECT_EQ(board->Page(), 3) << "only its document matters";
  // Unlike the change of kit, a new page in the record does move the board, from 3 to 2. The new
  // session at the end goes back to this 2 as well.
  QueltRecords::Change(*board, [](DocBoardBlock& block) { block.page = 2; });
  EXPECT_TRUE(Until([&] { return board->Page() == 2; }));
  board->Turn(3);
  ASSERT_TRUE(Until([&] { return board->Page() == 3; }));
  // A script on somebody else's device.
  Net::SetRoomInfo({{QueltDocBoard::DocKey + board->Id(), RoomValue("pdf:12")},
                    {QueltDocBoard::PageKey + board->Id(), RoomValue("1")}});
  EXPECT_TRUE(Until([&] { return board->Doc() == "pdf:12" && board->Page() == 1; }))
      << "nobody has turned a page of that one";
  // An empty document takes the script's choice back, and the board shows the one from its own
  // record again.
  board->ShowFromScript("", 0);
  EXPECT_TRUE(Until([&] { return board->Doc() == board->block().doc; }));
  EXPECT_TRUE(Until([&] { return board->PageCount() == 3; }));
  board->Use();
  EXPECT_TRUE(Until([] { return DocReader::IsOpen(); }));
  DocReader::Close();

  board->Turn(3);
  ASSERT_TRUE(Until([&] { return board->Page() == 3; }));
  // Beginning anew drops only this player's own page, which returns to the record's 2. A shared
  // page stays at 3, so the others are not turned back.
  NewSession::For(*Net::Me());
  const bool alone = board->block().pagesFor == DocBoardBlock::OnlyMe;
  EXPECT_TRUE(Until([&] { return board->Page() == (alone ? 2 : 3); })) << "where it begins, for whoever begins anew";
}

// The box around a board on wheels reaches down to the floor, and its feet stand far before it.
TEST_F(DocBoardsTest, ASheetOnAWhiteboardHangsWhereOneWouldDraw) {
  Open({.face = "front"});
  Node& panel = board->node().AddChild("Panel");
  panel.SetLocalPose({0, 1.35f, 0.02f}, Quaternion::Around(Up, 180), One);
  QueltWhiteboard& white = QueltWhiteboard::Build(panel, {1.6f, 0.95f});
  // The front is the side that the node's forward points away from, so the point asked about lies
  // three units against it.
  EXPECT_EQ(ScreenFace::FaceToward(board->node(), board->node().position() - board->node().forward() * 3), "front"s);
  RuntimeMadeObject::ContentChanged();
  ASSERT_TRUE(Until([&] { return !white.IsSeen(); })) << "nobody draws on what cannot be seen";
  const Box& page = *Scenes::Find("QueltDocFace")->Get<Box>();
  EXPECT_NEAR(white.Distance(page.node().position()), ScreenFace::InFront, 0.001f);
  // The page is measured in its own units; times Unit it must match the whiteboard's 1.6 by 0.95,
  // not the larger box around the board.
  EXPECT_NEAR(page.width() * QueltDocBoard::Unit, white.Size().x, 0.01f);
  EXPECT_NEAR(page.height() * QueltDocBoard::Unit, white.Size().y, 0.01f);
  board->Remove();
  EXPECT_TRUE(Until([&] { return white.IsSeen(); }));
}

TEST_F(DocBoardsTest, NobodyIsAskedToReadWhatHangsAboveThePicture) {
  Open({});
  ASSERT_TRUE(Until([&] { return board->PageCount() == 3; }));
  const Node& page = *Scenes::Find("QueltDocFace");
  Node& eye = QueltViewer::Camera()->node();
  for (const float lower : {0.0f, 70.0f}) {
    // The eye stays two units before the page and looks straight at it, then 70 degrees further
    // down, which leaves the page above the view.
    eye.SetPosition(page.position() - page.forward() * 2);
    eye.SetRotation(Quaternion::Looking(page.forward()) * Quaternion::Around(Right, lower));
    bool isOffered = true;
    page.Get<QueltInteractable>()->available(isOffered);
    EXPECT_EQ(isOffered, lower == 0);
  }
}

TEST_F(DocBoardsTest, ANewTaskToReadProposesADocumentOfThisSpace) {
  Open({});
  // A second document that hangs nowhere in the space makes a wrong proposal possible. It is
  // posted past the library store, hence the forced reading of the list.
  auto other = QueltCreatorApi::Post("Library/create/documents", {{"content", {{"title", {{"en", "Alphabet"}}}}}});
  ASSERT_TRUE(Until([&] { return other.Done(); }));
  auto read = QueltDocs::Library().LoadMine(true);
  ASSERT_TRUE(Until([&] { return read.Done(); }));
  ASSERT_EQ(QueltDocs::Library().Mine().size(), 2u);
  TaskCondition condition;
  TaskConditions::Get("read").Defaults(condition);
  EXPECT_EQ(condition.Target(), board->Doc());
}
