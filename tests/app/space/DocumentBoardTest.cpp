// Documents on boards: which page people see, and who turns it.
#include "app/backend/access/ScenePermissionService.h"
#include "app/network/Multiplayer.h"
#include "app/space/media/QueltElementTraits.h"
#include "app/space/media/QueltPdfBoard.h"
#include "base/data/Files.h"
#include "engine/device/Texture.h"
#include "engine/interface/graphics/Label.h"
#include "tests/support/app/AsPhone.h"
#include "tests/support/app/ElementsTest.h"
#include "tests/support/app/PlainWorld.h"

namespace {

struct BoardTest : ElementsTest {
  Ref<QueltPdfBoard> board;

  // Three pages, the last one landscape, in no order.
  TPDocument Record(const std::string& properties) {
    TPDocument record = Level().Documents[0];
    record.Type = "PDF";
    record.Titre = "Plan";
    record.properties = properties;
    record.Id = "7";
    // Given as 3, 1, 2, so the board has to go by the index of a page and not by its place in the
    // list.
    for (int index : {3, 1, 2}) {
      std::string file = Files::Data() + "/page" + std::to_string(index) + ".png";
      // Pages 1 and 2 are 30 by 40 and page 3 is 60 by 40. Later tests reckon with these sizes.
      EXPECT_TRUE(Pixels(index == 3 ? 60 : 30, 40).SavePng(file));
      record.pages.push_back({index, "file://" + file});
    }
    // A page without a picture doesn't count, so the board has three pages and not four.
    record.pages.push_back({4, ""});
    return record;
  }
  // Hides the fixture's own Furnish, so that a test only has to name the properties of the
  // document.
  void Furnish(const std::string& properties) {
    TP level = Level();
    level.Documents = {Record(properties)};
    ElementsTest::Furnish(std::move(level));
    ASSERT_TRUE(
        Until([] { return RuntimeMadeObject::WithId("13") && !RuntimeMadeObject::WithId("13")->mytype.empty(); }));
    board = Ref<QueltPdfBoard>(RuntimeMadeObject::WithId("13")->node().Get<QueltPdfBoard>());
    // Ready alone may come before the picture does. A texture at least 30 wide shows that a real
    // page has arrived.
    ASSERT_TRUE(Until([&] { return board->Ready() && board->page->sprite()->texture()->width() > 29; }));
  }
  bool Shows(int page) {
    return Until([&] { return board->Page() == page; });
  }

  // The same board as another guest's device sees it, reduced to the page messages that arrive
  // there, in their order.
  struct Listener final : Object {
    Own<RoomView> view;
    std::vector<int32_t> pages;
    void Page(int32_t page) { pages.push_back(page); }
  };
  Own<Listener> Listen(const std::string& name) {
    Guest& guest = Meet(name);
    auto listener = Make<Listener>();
    listener->view = Make<RoomView>(*guest.client);
    listener->view->SetId(board->node().Get<NetView>()->id());
    listener->view->calls.Add(QueltPdfBoard::PageMessage, listener.Get(), &Listener::Page);
    EXPECT_TRUE(Until([&] { return guest.In(); }));
    // Gives messages kept by the room time to arrive, so an empty list afterwards means that there
    // were none.
    CatchUp();
    return listener;
  }
};

TEST_F(BoardTest, TurnsItsPagesForThoseWhomItsPropertiesName) {
  Enter();
  Furnish(R"({"page":2})");
  EXPECT_EQ(board->Count(), 3);
  ASSERT_TRUE(Shows(2));
  Own<Listener> lena = Listen("lena");
  // What somebody in the room hears as the pages turn, and what somebody hears who comes
  // afterwards.
  struct Case {
    const char* audience;
    std::vector<int32_t> now, later;
  };
  // With "later" a newcomer gets only the last page, 1. With "room" the turns are heard by those
  // present and not passed on to newcomers, and with "me" nobody hears any.
  for (const Case& one : {Case{"later", {3, 1}, {1}}, Case{"room", {2, 3, 1}, {}}, Case{"me", {}, {}}}) {
    RuntimeMadeObject::WithId("13")->SetElementBlob(std::string(R"({"pagesFor":")") + one.audience + R"("})");
    ASSERT_TRUE(Until([&] { return board->Props().pagesFor == one.audience; }));
    lena->pages.clear();
    // The first round starts on page 2 and the others on page 1, where the round before ended.
    // This is why "room" has an additional 2 at the front of its list.
    if (board->Page() == 1) EXPECT_TRUE(board->Turn(2));
    // Numbers outside the document are brought to its ends: 99 becomes 3 and -5 becomes 1. Both
    // count as a success.
    EXPECT_TRUE(board->Turn(99));
    EXPECT_TRUE(Shows(3));
    EXPECT_TRUE(board->Turn(3));  // it is there already
    EXPECT_TRUE(board->Turn(-5));
    EXPECT_TRUE(Shows(1));
    EXPECT_TRUE(Until([&] { return lena->pages.size() >= one.now.size(); }));
    Own<Listener> late = Listen(std::string("late-") + one.audience);
    EXPECT_TRUE(Until([&] { return late->pages.size() >= one.later.size(); }));
    // The wait above only asks for enough messages. This finds one too many, such as a second 3
    // for the turn that changed nothing.
    EXPECT_EQ(lena->pages, one.now) << one.audience;
    EXPECT_EQ(late->pages, one.later) << one.audience;
  }
  // Each has their own page now.
  lena->view->Call(CallTo::Others, QueltPdfBoard::PageMessage, int32_t{3});
  CatchUp();
  EXPECT_EQ(board->Page(), 1);
}

TEST_F(BoardTest, WhoWasAwayForAMomentSeesThePageOfTheOthers) {
  Enter();
  Furnish(R"({"pagesFor":"room"})");
  Own<Listener> lena = Listen("lena");
  RoomClient &hers = *others.all.back()->client, &mine = Multiplayer::Client();
  hers.line()->Break();
  // Both sides have to know of the break first, or the turn would go to somebody who still seems
  // to be there.
  ASSERT_TRUE(Until([&] { return !hers.room() && mine.room()->Find(hers.me().actor)->inactive; }));
  EXPECT_TRUE(board->Turn(2));
  EXPECT_TRUE(Until([&] { return lena->pages == std::vector{2}; })) << "she is back";
  mine.line()->Break();
  ASSERT_TRUE(Until([] { return !Multiplayer::InRoom(); }));
  // Turned while this device is out of the room, so the page has to be remembered and sent once it
  // is back.
  EXPECT_TRUE(board->Turn(3));
  EXPECT_TRUE(Until([&] { return lena->pages == std::vector{2, 3}; })) << "we are back";
}

TEST_F(BoardTest, TheLastWishCounts) {
  Enter();
  Furnish("");
  // Page 1 is upright, so its height is the longer side. Page 3 is landscape, and its width has to
  // come out just as long, so that both fill the same frame.
  float longer = board->page->mesh()->bounds.size().y * board->page->node().localScale().y;
  board->Step(1);
  // The second step comes without waiting for the first page to load, and has to count from the
  // page that was wished for: 1, 2, 3.
  board->Step(1);
  ASSERT_TRUE(Shows(3));
  CatchUp();
  EXPECT_EQ(board->Page(), 3);
  EXPECT_NEAR(board->page->mesh()->bounds.size().x * board->page->node().localScale().x, longer, 1e-3f);
  // Showing the same document again, as happens when its record is read once more, must not send
  // people back to the first page.
  board->Show(Record(""));  // the same once more
  CatchUp();
  EXPECT_EQ(board->Page(), 3);
  board->node().Get<QueltElementTraits>()->Adopt(QueltElementProps::Read(R"({"turners":"editors"})"));
  EXPECT_TRUE(board->Turn(1)) << "one of its makers";
}

TEST_F(BoardTest, LearnersTurnThePagesOfItsMakersOnlyWhileNobodyLeads) {
  PlainWorld::LetOnlyPlay(backend.service, 42, "tester");
  Enter();
  Furnish(R"({"turners":"editors"})");
  // Set after furnishing, so that the board has nothing but these rights to go by when it is asked
  // to turn.
  ScenePermissionService::Instance().canEditScene = false;
  EXPECT_TRUE(board->Turn(2));
  Meet("teacher");
  // It takes a moment until the teacher is known to be here. From then on the turn is refused.
  EXPECT_TRUE(Until([&] { return !board->Turn(3); }));
}

TEST_F(BoardTest, AnotherDocumentBeginsOnItsOwnPage) {
  Enter();
  Furnish("");
  EXPECT_TRUE(board->Turn(3));
  ASSERT_TRUE(Shows(3));
  TPDocument other = Record(R"({"doc":8,"page":1})");
  // Another id makes it another document, though its pages are the same pictures.
  other.Id = "8";
  board->Show(other);
  EXPECT_TRUE(Shows(1));
  // The turn to page 3 was kept for newcomers, and has to be withdrawn with the document it
  // belonged to.
  EXPECT_TRUE(Listen("lena")->pages.empty()) << "who comes later hears nothing of the old page";
}

TEST_F(BoardTest, OnAPhoneAPageOpensAtItsWidthFromItsTop) {
  Enter();
  Furnish("{}");
  // Comes before the viewer is looked for or made, so that it opens the way it does on a phone.
  AsPhone(stage);
  Node& screen = stage.Add("Screen");
  screen.Add<Canvas>();
  ViewImageOnClickManager& viewer =
      ViewImageOnClickManager::Instance ? *ViewImageOnClickManager::Instance : ViewImageOnClickManager::Make(screen);
  stage.Run(0.2);
  ASSERT_TRUE(board->opener);
  board->opener->Grow();
  stage.Run(0.5);
  const Image& page = viewer.verticalImage->node().shown() ? *viewer.verticalImage : *viewer.horizontalImage;
  const Vector2 frame = page.box().size();
  // The frame keeps its size and the zoom is what enlarges the page, so the height on the screen
  // is the product of both.
  const float high = frame.y * viewer.Zoom();
  // The page is 30 by 40, so a height of 400 means a width of 300, and that has to be the width of
  // the frame.
  EXPECT_NEAR(high * 30 / 40, frame.x, 2);
  // Positions are measured from the middle: the middle of the page plus half its height is its
  // top, which has to meet the top of the frame.
  EXPECT_NEAR(page.box().anchoredPosition().y + high / 2, frame.y / 2, 1);
}

TEST(DocumentBoard, SaysSoWhenThereIsNothingToShow) {
  Stage stage(StartQuelt);
  Node& element = stage.Add("Element");
  element.AddChild("Page").Add<SpriteRenderer>();
  QueltPdfBoard& board = element.Add<QueltPdfBoard>();
  int told = 0;
  // There is no document here at all. The callback still has to come, and before Begin returns, or
  // whoever waits for the board would wait forever.
  board.Begin({&board, [&] { ++told; }});
  EXPECT_EQ(told, 1);
  EXPECT_TRUE(board.Unavailable());
  EXPECT_FALSE(board.Turn(1));
  EXPECT_EQ(element.Find("Counter")->Get<Label>()->text(), "This document can’t be shown");
  board.Begin({&board, [&] { ++told; }});
  // Asking again must answer again, although the board already knows that it has nothing to show.
  EXPECT_EQ(told, 2);
}

}  // namespace
