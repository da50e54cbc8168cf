/*
 * Checks what handlers are told when a mouse, a finger, the wheel or a key acts on a small scene,
 * and which nodes a pixel or a ray hits. Handlers write what they hear as "Name what" into one
 * shared string, and a test compares it with the expected order. A test adds handlers to the
 * fixture's nodes, lets the stage play the input, then takes the string, which empties it for the
 * next step. Waits matter too: after half a second a click no longer counts as the second of a
 * double click. The last two tests ask for hits directly and hear nothing.
 */
#include <gtest/gtest.h>

#include "engine/interface/canvas/Group.h"
#include "engine/interface/canvas/PointerModule.h"
#include "engine/interface/canvas/Visual.h"
#include "engine/interface/graphics/Label.h"
#include "engine/scene/Screen.h"
#include "tests/support/engine/Stage.h"

namespace {

struct Touchable : Visual {};

// Shared by the handlers and outliving a fixture, so SetUp has to empty it, or the words of an
// earlier test would show in the next.
std::string heard;

// Appends one entry, with a comma before it unless it is the first. Passing the event adds a mark
// if a drag was on: "Button click!" came during a drag, "Button click" didn't.
void Note(const Component& who, const char* what, const PointerEvent* event = nullptr) {
  heard += (heard.empty() ? "" : ", ") + who.node().name + " " + what + (event && event->dragging ? "!" : "");
}

struct Hovered : Component, EnterHandler, ExitHandler {
  void OnPointerEnter(PointerEvent&) override { Note(*this, "enter"); }
  void OnPointerExit(PointerEvent&) override { Note(*this, "exit"); }
};

struct Pressed : Component, DownHandler, UpHandler, ClickHandler {
  int clicks = 0;
  void OnPointerDown(PointerEvent&) override { Note(*this, "down"); }
  void OnPointerUp(PointerEvent&) override { Note(*this, "up"); }
  void OnPointerClick(PointerEvent& event) override {
    clicks = event.clicks;
    Note(*this, "click", &event);
  }
};

struct Dragged : Component, DragReadyHandler, DragBeginHandler, DragHandler, DragEndHandler {
  // When set, OnDragReady turns the threshold off before the drag begins, so the first small
  // movement is already a drag.
  bool atOnce = false;
  void OnDragReady(PointerEvent& event) override {
    event.useThreshold = !atOnce;
    Note(*this, "ready");
  }
  void OnDragBegin(PointerEvent&) override { Note(*this, "begin"); }
  void OnDrag(PointerEvent&) override { Note(*this, "drag"); }
  void OnDragEnd(PointerEvent& event) override { Note(*this, "end", &event); }
};

struct Target : Component, DropHandler, ScrollHandler {
  void OnDrop(PointerEvent& event) override { Note(*this, event.dragged ? "drop" : "nothing"); }
  void OnPointerScroll(PointerEvent& event) override { Note(*this, event.scroll.y == 2 ? "scroll" : "wrong scroll"); }
};

struct Selectable : Component, SelectHandler, DeselectHandler, SubmitHandler, DownHandler {
  // The pressed component asks for the selection itself. The one selected before hears "deselect"
  // first, then this one hears "select".
  void OnPointerDown(PointerEvent&) override { EventSystem::Current()->Select(&node()); }
  void OnSelect() override { Note(*this, "select"); }
  void OnDeselect() override { Note(*this, "deselect"); }
  void OnSubmit() override { Note(*this, "submit"); }
};

struct EventsTest : testing::Test {
  // Members are built in the order they stand: canvas needs stage, card needs canvas, button needs
  // card, label needs button. Moved up, one would use a reference that isn't bound yet.
  Stage stage;
  Canvas& canvas = stage.Add("Canvas").Add<Canvas>([](Canvas& made) { made.node().Add<PointerTester>(); });
  // Two cards side by side; a button with a label stands on the first.
  Node& card = Add(canvas, "Card", {500, 500}, {400, 400});
  // Below the card, positions count from the parent's middle. The card spans 300 to 700 both ways,
  // so the button covers 450 to 550 across and 480 to 520 up, the label 475 to 525 and 490 to 510.
  Node& button = Add(card, "Button", {0, 0}, {100, 40});
  Node& label = Add(button, "Label", {0, 0}, {50, 20});
  Node& other = Add(canvas, "Other", {1200, 500}, {400, 400});

  void SetUp() override { heard.clear(); }

  static Node& Add(Node& parent, const char* name, Vector2 at, Vector2 size) {
    Node& node = parent.AddChild(name);
    // Comes first, because the Box fetched next is there only once the node has its Visual.
    node.Add<Touchable>();
    Box& box = *node.Get<Box>();
    // Directly under the canvas, positions count from its lower left corner and so are screen
    // pixels: the card's middle is at {500, 500}.
    if (parent.Get<Canvas>()) box.SetAnchors({0, 0});
    box.SetSize(size).SetAnchoredPosition(at);
    return node;
  }
  // Takes the log and leaves it empty, so an expectation covers what came since the last call.
  // Some calls drop the result and want just the emptying.
  static std::string Heard() { return std::exchange(heard, {}); }
  // Names what lies under a pixel, topmost first, with a space after each name; expected strings
  // therefore end in a space.
  std::string Under(Vector2 pixel) {
    std::vector<Hit> hits;
    Hits::All(pixel, hits);
    std::string names;
    for (const Hit& hit : hits) names += hit.node->name + " ";
    return names;
  }
};

TEST_F(EventsTest, HoveringCountsChildrenIn) {
  card.Add<Hovered>();
  button.Add<Hovered>();
  stage.Hover("Label");
  EXPECT_EQ(Heard(), "Button enter, Card enter");
  stage.MoveMouse({350, 350});
  EXPECT_EQ(Heard(), "Button exit");
  // Coming back from the card, the pointer enters the button but not the card again. On Other it
  // leaves both, the inner one first.
  stage.Hover("Button");
  stage.Hover("Other");
  EXPECT_EQ(Heard(), "Button enter, Button exit, Card exit");
  card.SetActive(false);
  stage.MoveMouse({500, 500});
  EXPECT_EQ(Heard(), "");
}

TEST_F(EventsTest, APressGoesToTheNearestThatTakesIt) {
  card.Add<Pressed>();
  auto& pressed = button.Add<Pressed>();
  stage.Click("Label");
  EXPECT_EQ(Heard(), "Button down, Button up, Button click");
  stage.Click("Label");
  EXPECT_EQ(pressed.clicks, 2);
  stage.Run(0.5);
  stage.Click("Label");
  EXPECT_EQ(pressed.clicks, 1);
  Heard();
  stage.HoldMouse(true);
  stage.MoveMouse({350, 350});  // let go elsewhere
  stage.HoldMouse(false);
  EXPECT_EQ(Heard(), "Button down, Button up");
  stage.Tap("Label");
  EXPECT_EQ(Heard(), "Button down, Button up, Button click");
}

// A double click on "Close" doesn't press what lay behind, nor one on "Open" what it opened.
TEST_F(EventsTest, ADoubleClickDoesNotReachWhatAppearsInItsPlace) {
  struct Going : Pressed {
    void OnPointerClick(PointerEvent&) override { node().SetActive(false); }
  };
  card.Add<Pressed>();
  button.Add<Going>();
  // Taken while the button is still there; the later clicks use the pixel, since the first one
  // hides the button.
  const Vector2 there = stage.Reach(button);
  stage.ClickAt(there);
  Heard();
  // Now the card lies there and takes presses, but it hears nothing of this second click, not even
  // a "down".
  stage.ClickAt(there);
  EXPECT_EQ(Heard(), "");
  stage.Run(0.5);
  stage.ClickAt(there);
  EXPECT_EQ(Heard(), "Card down, Card up, Card click");
}

TEST_F(EventsTest, DragsAreToldInOrder) {
  struct Case {
    const char* name;
    // Which of the two drag handlers is enabled. A disabled one is passed over, so the card can be
    // dragged by a press that began on the button.
    bool cardDrags, buttonDrags;
    Vector2 by;
    const char* expected;
  };
  // Counted from the label's middle at 500: 28 further is still on the button, which ends at 550,
  // so a click comes after the drag and carries the mark. 60 further is off the button but on the
  // card, and 700 further is 1200, the middle of Other.
  const Case cases[] = {
      {"a small move is a click", false, true, {5, 0}, "Button down, Button ready, Button up, Button click"},
      {"one that takes both hears of the click first",
       false,
       true,
       {28, 0},
       "Button down, Button ready, Button begin, Button drag, Button drag, Button drag, Button up, Button click!, "
       "Button end!"},
      {"another's drag ends the press",
       true,
       false,
       {60, 0},
       "Button down, Card ready, Card begin, Button up, Card drag, Card drag, Card drag, Card end!"},
      {"a drop comes before the end",
       true,
       false,
       {700, 0},
       "Button down, Card ready, Card begin, Button up, Card drag, Card drag, Card drag, Card drag, Other drop, Card "
       "end!"},
  };
  button.Add<Pressed>();
  other.Add<Target>();
  auto& cardDrag = card.Add<Dragged>();
  auto& buttonDrag = button.Add<Dragged>();
  for (const Case& each : cases) {
    SCOPED_TRACE(each.name);
    cardDrag.SetEnabled(each.cardDrags);
    buttonDrag.SetEnabled(each.buttonDrags);
    stage.Drag("Label", each.by);
    EXPECT_EQ(Heard(), each.expected);
  }
  // Without the threshold 4 pixels are a drag, while 5 were a click in the first case. The card's
  // handler is still enabled from the last case, but the button is nearer.
  buttonDrag.atOnce = true;
  buttonDrag.SetEnabled(true);
  stage.Drag("Label", Vector2{4, 0});
  EXPECT_EQ(Heard(),
            "Button down, Button ready, Button begin, Button drag, Button drag, Button drag, Button drag, "
            "Button up, Button click!, Button end!");
}

TEST_F(EventsTest, AFingerDragsWhatItTouchedHoweverFarItCameInTheSameFrame) {
  card.Add<Dragged>();
  other.Add<Dragged>();
  stage.ClickAt({1, 1});
  Heard();
  // Both events wait in the queue for the one frame below. The finger touches the card at {500,
  // 600}, outside the button, and is over Other when the frame ends, yet the drag belongs to the
  // card.
  Input::Queue(FingerEvent{FingerEvent::Begin, 1, {500, 600}});
  Input::Queue(FingerEvent{FingerEvent::Move, 1, {1200, 500}});
  stage.Frame();
  EXPECT_EQ(Heard(), "Card ready, Card begin, Card drag");
}

TEST_F(EventsTest, AFingerCloseBesideAButtonPressesItButNoneOfTwo) {
  button.Add<Pressed>();
  Add(card, "Next", {110, 0}, {100, 40}).Add<Pressed>();  // 10 pixels further
  const auto touch = [&](Vector2 at) {
    stage.Touch(at);
    stage.Frame();
    stage.LiftFinger();
    return Heard();
  };
  stage.ClickAt({1, 1});
  // The button begins at 450, so 440 is 10 pixels off and still presses it, while 405 is 45 off
  // and doesn't. 555 lies 5 pixels from either button, and neither is chosen.
  EXPECT_EQ(touch({440, 505}), "Button down, Button up, Button click");
  EXPECT_EQ(touch({405, 505}), "");
  EXPECT_EQ(touch({555, 500}), "");
  stage.ClickAt({440, 505});
  EXPECT_EQ(Heard(), "") << "a mouse is exact";
  // From here on the card under the finger takes presses itself, and it wins over the button
  // nearby.
  card.Add<Pressed>();
  stage.Run(1);  // a double click isn't meant for what appears under it
  EXPECT_EQ(touch({440, 505}), "Card down, Card up, Card click");
  // Covers 655 to 685, so a touch at 645 is on the card and 10 pixels beside this one. Here the
  // near one wins, unlike the larger button above.
  Add(card, "Star", {170, 170}, {30, 30}).Add<Pressed>();
  EXPECT_EQ(touch({645, 670}), "Star down, Star up, Star click") << "a small button in the corner of a card";
}

// Pixels of a phone are small, and a list moves only under a finger that means it.
TEST_F(EventsTest, APressMaySlipByThreeMillimetres) {
  // Three millimetres are 3 / 25.4 * 96, about 11 pixels, at 96 dpi and about 47 at 400 dpi. For a
  // finger, 8 and 45 are within that, 14 and 55 beyond. A mouse may slip further: at 96 dpi 14
  // still clicks and 30 doesn't.
  const struct {
    bool finger;
    float dpi, slip;
    bool clicks;
  } cases[] = {{false, 96, 14, true}, {false, 96, 30, false}, {true, 96, 8, true},
               {true, 96, 14, false}, {true, 400, 45, true},  {true, 400, 55, false}};
  button.Add<Pressed>();
  // Something has to want the drag: when the slip is too long, the card's drag ends the press and
  // the log no longer closes with "click".
  card.Add<Dragged>();
  stage.ClickAt({1, 1});
  for (const auto& [finger, dpi, slip, clicks] : cases) {
    SCOPED_TRACE(std::to_string(finger) + " " + std::to_string(dpi) + " " + std::to_string(slip));
    Screen::Set({1920, 1080}, dpi);
    stage.Run(1);
    Heard();
    const auto move = [&](Vector2 to) { finger ? stage.Touch(to) : stage.MoveMouse(to); };
    move({500, 500});
    // A finger is down from its first touch; the mouse has only been moved so far and needs its
    // button held.
    if (!finger) stage.HoldMouse(true);
    move({500 + slip, 500});
    finger ? stage.LiftFinger() : stage.HoldMouse(false);
    EXPECT_EQ(Heard().ends_with("click"), clicks);
  }
}

TEST_F(EventsTest, TwoTapsAreADoubleClick) {
  auto& pressed = button.Add<Pressed>();
  stage.ClickAt({1, 1});
  stage.Tap("Label");
  EXPECT_EQ(pressed.clicks, 1);
  // 9 pixels beside the first tap is still near enough to make the count 2.
  stage.Tap(stage.Reach(label) + Vector2{9, 0});
  EXPECT_EQ(pressed.clicks, 2);
  stage.Run(0.5);
  stage.Tap("Label");
  EXPECT_EQ(pressed.clicks, 1);
}

TEST_F(EventsTest, EscapeEndsADragWhereItBegan) {
  struct Carried : Dragged, DragCancelHandler {
    void OnDragCancel(PointerEvent&) override { Note(*this, "back"); }
  };
  button.Add<Carried>();
  const Vector2 at = stage.Reach(button);
  // The canvas isn't switched on again, so the round that hides it has to be the last.
  for (const bool hidden : {false, true}) {
    stage.MoveMouse(at);
    stage.HoldMouse(true);
    stage.MoveMouse(at + Vector2{30, 0});
    EXPECT_EQ(Heard(), "Button ready, Button begin, Button drag");
    if (hidden) {
      canvas.SetEnabled(false);
    } else {
      stage.Press(Key::Escape);
    }
    // The mouse is still held, but the drag is over, so neither this move nor the letting go adds
    // to the log. Escape gives "back" without an "end", a hidden canvas "end" without a "back".
    stage.MoveMouse(at + Vector2{60, 0});
    stage.HoldMouse(false);
    EXPECT_EQ(Heard(), hidden ? "Button end!" : "Button back");
  }
}

TEST_F(EventsTest, WhatGoesAwayDuringAPressHearsNothing) {
  button.Add<Pressed>();
  card.Add<Dragged>();
  stage.MoveMouse(stage.Reach(label));
  stage.HoldMouse(true);
  // The node goes at once, while the press on it is held; button and label must not be used after
  // this.
  DestroyNow(button);
  stage.HoldMouse(false);
  // The lost button gets no "up" or "click", and the card no "end", because its drag was ready but
  // had not begun.
  EXPECT_EQ(Heard(), "Button down, Card ready");
}

TEST_F(EventsTest, ACanvasThatIsSwitchedOffLetsGo) {
  card.Add<Dragged>();
  button.Add<Pressed>();
  // Unmoved, the press is still on and ends in "Button up" without a click. After 60 pixels the
  // card is being dragged and the button has had its "up", so "Card end!" is what remains.
  for (const Vector2 moved : {Vector2{}, Vector2{60, 0}}) {
    canvas.SetEnabled(true);
    const Vector2 at = stage.Reach(label);
    stage.MoveMouse(at);
    stage.HoldMouse(true);
    stage.MoveMouse(at + moved);
    Heard();
    canvas.SetEnabled(false);
    // Read with no frame in between, so the handlers must have been told within SetEnabled.
    EXPECT_EQ(Heard(), moved == Vector2{} ? "Button up" : "Card end!");
    stage.MoveMouse(at + Vector2{0, 80});
    stage.HoldMouse(false);
    EXPECT_EQ(Heard(), "");
  }
}

// Pages are built anew while somebody presses a button there, often because of that press.
TEST_F(EventsTest, WhatWasMadeAnewInItsPlaceGetsTheClick) {
  const struct {
    const char* name;
    Vector2 at, size;
    bool clicked;
  } cases[] = {{"Button", {0, 0}, {100, 40}, true},
               {"Button", {0, 12}, {100, 40}, true},
               {"Button", {0, 25}, {100, 40}, false},  // its neighbour moved up
               {"Button", {0, 0}, {110, 40}, false},
               {"Delete", {0, 0}, {100, 40}, false}};
  stage.ClickAt({1, 1});
  // The button that stands at the moment. The first round destroys the fixture's button and with
  // it the label, so those two references are dead from then on.
  Node* now = &button;
  for (const auto& [name, at, size, clicked] : cases) {
    SCOPED_TRACE(std::string(name) + " " + std::to_string(at.y) + " " + std::to_string(size.x));
    DestroyNow(*now);
    now = &Add(card, "Button", {0, 0}, {100, 40});
    now->Add<Pressed>();
    stage.Run(0.5);
    // Every replacement covers this spot, even the one moved by 25, which spans 505 to 545. Lying
    // under the pointer is therefore not enough: the name and size must be the same and the place
    // nearly so, with a shift of 12 let pass.
    stage.MoveMouse({500, 515});
    stage.HoldMouse(true);
    // Drops the "down" of the old button, so that what its successor hears is compared alone.
    Heard();
    DestroyNow(*now);
    now = &Add(card, name, at, size);
    now->Add<Pressed>();
    stage.HoldMouse(false);
    EXPECT_EQ(Heard(), clicked ? "Button click" : "");
  }
}

// Each row of a list has a button of the same name.
TEST_F(EventsTest, AListThatMovesUnderAPressLosesNoOtherRow) {
  const struct {
    std::vector<const char*> before, after;
    bool clicked;
  } cases[] = {{{"Anna", "Ben"}, {"Anna", "Ben"}, true},
               {{"Anna", "Ben"}, {"Anna", "Ben", "Cleo"}, true},
               {{"Anna", "Ben"}, {"Anna"}, true},
               {{"Anna", "Ben"}, {"Ben"}, false},
               {{"Anna", "Ben", "Cleo"}, {"Ben", "Cleo"}, false},
               {{"Anna"}, {"Anna!"}, true}};  // the only one: its own words may have changed
  stage.ClickAt({1, 1});
  // Clears the card, the fixture's button included, and builds the rows anew. The first row's
  // middle is at 650 and the next is 50 lower; "Delete" is centred at 600 across, so {600, 650}
  // below presses the one in the first row.
  const auto fill = [&](const std::vector<const char*>& names) {
    while (!card.children().empty()) DestroyNow(*card.children().front());
    for (size_t i = 0; i < names.size(); ++i) {
      Node& row = Add(card, "Row", {0, 150 - 50 * static_cast<float>(i)}, {400, 40});
      Add(row, "Name", {-100, 0}, {100, 40}).Add<Label>().SetText(names[i]);
      Add(row, "Delete", {100, 0}, {40, 40}).Add<Pressed>();
    }
  };
  for (const auto& [before, after, clicked] : cases) {
    SCOPED_TRACE(before.size() * 10 + after.size());
    stage.Run(0.5);
    fill(before);
    stage.MoveMouse({600, 650});
    stage.HoldMouse(true);
    Heard();
    fill(after);
    stage.HoldMouse(false);
    EXPECT_EQ(Heard(), clicked ? "Delete click" : "");
  }
}

// The second click of a double click isn't meant for the row that has moved up, but for the next step of a number.
TEST_F(EventsTest, ADoubleClickInAListMeetsOneRow) {
  struct Row {
    const char *name, *number;
  };
  const struct {
    const char* name;
    std::vector<Row> before, after;
    // With anew the rows are destroyed and made again, otherwise they just get new texts. With
    // again the second click counts too, because the first row keeps its name and only its number
    // differs.
    bool anew, again;
  } cases[] = {{"its row is gone", {{"Anna", "1"}, {"Ben", "1"}}, {{"Ben", "1"}}, true, false},
               {"rows show others", {{"Anna", "1"}, {"Ben", "1"}}, {{"Ben", "1"}, {"Cleo", "1"}}, false, false},
               {"rows change places", {{"Anna", "1"}, {"Ben", "2"}}, {{"Ben", "1"}, {"Anna", "2"}}, true, false},
               {"a number has grown", {{"Anna", "1"}, {"Ben", "1"}}, {{"Anna", "2"}, {"Ben", "1"}}, true, true}};
  struct Fills : Pressed {
    std::function<void()> press;
    void OnPointerClick(PointerEvent& event) override {
      Pressed::OnPointerClick(event);
      // Comes last, because it may destroy this very button; nothing of the component may be
      // touched afterwards.
      press();
    }
  };
  stage.ClickAt({1, 1});
  for (const auto& each : cases) {
    SCOPED_TRACE(each.name);
    // A std::function, not auto, because the buttons it makes call it again by name. They refer to
    // it and to the case, so they may be clicked only within this round.
    std::function<void(const std::vector<Row>&, bool)> fill = [&](const std::vector<Row>& rows, bool anew) {
      while (anew && !card.children().empty()) DestroyNow(*card.children().front());
      for (size_t i = 0; i < rows.size(); ++i) {
        if (anew) {
          Node& row = Add(card, "Row", {0, 150 - 50 * static_cast<float>(i)}, {400, 40});
          Add(row, "Name", {-100, 0}, {100, 40}).Add<Label>();
          Add(row, "Number", {0, 0}, {40, 40}).Add<Label>();
          Add(row, "Press", {100, 0}, {40, 40}).Add<Fills>().press = [&] { fill(each.after, each.anew); };
        }
        // Without anew the rows are found by index, so before and after must have the same count.
        Node& row = *card.children()[i];
        row.Child("Name")->Get<Label>()->SetText(rows[i].name);
        row.Child("Number")->Get<Label>()->SetText(rows[i].number);
      }
    };
    fill(each.before, true);
    stage.Run(1);
    Heard();
    stage.ClickAt({600, 650});
    // In "rows change places" the first row turns from Anna 1 into Ben 1: an equal number doesn't
    // make it the same row, and this click is dropped.
    stage.ClickAt({600, 650});
    const std::string once = "Press down, Press up, Press click";
    EXPECT_EQ(Heard(), each.again ? once + ", " + once : once);
    stage.Run(0.5);
    stage.ClickAt({600, 650});
    EXPECT_EQ(Heard(), once) << "later, it is meant";
  }
}

TEST_F(EventsTest, ADoubleClickOnAddDoesNotRemove) {
  struct Turns : Pressed {
    Label* words = nullptr;
    void OnPointerClick(PointerEvent& event) override {
      Pressed::OnPointerClick(event);
      words->SetText(words->text() == "Add" ? "Remove" : "Add");
    }
  };
  // A label whose text stays as it is, beside the one that changes.
  Add(button, "Sign", {0, 0}, {20, 20}).Add<Label>().SetText("\uE145");
  Label& words = Add(button, "Words", {0, 0}, {50, 20}).Add<Label>();
  words.SetText("Add");
  button.Add<Turns>().words = &words;
  const Vector2 at = stage.Reach(button);
  // In the first round one click turns "Add" into "Remove" and the second must do nothing; if it
  // counted, the text would be "Add" again. The second round goes the other way.
  for (const char* after : {"Remove", "Add"}) {
    stage.ClickAt(at);
    stage.ClickAt(at);
    EXPECT_EQ(words.text(), after);
    stage.Run(0.5);
  }
}

// Others change lists, too. Nobody means what has come up where the mouse rested, or where a finger has tapped last.
TEST_F(EventsTest, WhatComesUpUnderAPointerTakesNoPressYet) {
  const struct {
    const char *name, *before, *after;
    bool comes, clicks;  // comes: the pointer, and finds it there
  } cases[] = {{"another row", "Anna", "Ben", false, false},
               {"another row, seen before", "Anna", "Ben", true, true},
               {"the same row, with another number", "Anna 1", "Anna 2", false, true},
               {"a card over the ground", nullptr, "Ben", false, false}};
  const auto fill = [&](const char* name) {
    while (!card.children().empty()) DestroyNow(*card.children().front());
    if (!name) return;
    Node& row = Add(card, "Row", {0, 0}, {400, 40});
    row.Add<Pressed>();
    Add(row, "Name", {0, 0}, {100, 40}).Add<Label>().SetText(name);
  };
  const std::string once = "Row down, Row up, Row click";
  for (const bool finger : {false, true}) {
    const auto press = [&](Vector2 at) { finger ? stage.Tap(at) : stage.ClickAt(at); };
    for (const auto& [name, before, after, comes, clicks] : cases) {
      SCOPED_TRACE(std::string(name) + (finger ? ", a finger" : ""));
      press({1, 1});
      fill(before);
      // The mouse rests there, or the finger has its last tap there, while the old row still
      // stands.
      if (!comes) finger ? stage.Tap({500, 500}) : stage.MoveMouse({500, 500});
      // Long enough that the tap before can't make the next press a double click; a refusal then
      // comes from the change alone.
      stage.Run(1);
      fill(after);
      stage.Run(0.1);
      Heard();
      press({500, 500});
      EXPECT_EQ(Heard(), clicks ? once : "");
      // A tenth of a second after the change the press was refused; half a second later the same
      // press is taken.
      stage.Run(0.5);
      press({500, 500});
      EXPECT_EQ(Heard(), once);
    }
  }
}

// In a slow frame, the button is let go before the new page was ever drawn.
TEST_F(EventsTest, APressThatBuildsItsPageAnewIsAClickThere) {
  // Gets selected by its own press. Losing the selection, it replaces the button, which is what
  // the next press on the button brings about.
  struct Rebuilt : Selectable {
    EventsTest* test = nullptr;
    void OnDeselect() override {
      // Looked up by name, because the fixture's reference is dead after the first replacement.
      DestroyNow(*test->card.Child("Button"));
      Add(test->card, "Button", {0, 0}, {100, 40}).Add<Pressed>();
    }
  };
  button.Add<Pressed>();
  other.Add<Rebuilt>().test = this;
  for (const bool slow : {false, true}) {
    stage.Run(0.5);
    stage.Click("Other");
    stage.MoveMouse({500, 500});
    Heard();
    if (slow) {
      // Press and release are both queued before the frame, which has to handle them together.
      Input::Queue(MouseEvent{nullptr, {.position = {500, 500}, .buttons = 1}});
      Input::Queue(MouseEvent{nullptr, {.position = {500, 500}}});
      stage.Frame();
    } else {
      stage.ClickAt({500, 500});
    }
    EXPECT_EQ(Heard(), "Button down, Button up, Button click") << slow;
  }
}

TEST_F(EventsTest, OneObjectIsSelected) {
  button.Add<Selectable>();
  other.Add<Selectable>();
  stage.Click("Button");
  stage.Press(Key::Enter);
  stage.Click("Other");
  EXPECT_EQ(Heard(), "Button select, Button submit, Button deselect, Other select");
  EXPECT_EQ(EventSystem::Selected(), &other);
  // On the card, which has no handler for selection, so the press just clears it.
  stage.ClickAt({350, 350});
  EXPECT_EQ(EventSystem::Selected(), nullptr);
}

TEST_F(EventsTest, TheWheelCountsNotches) {
  card.Add<Target>();
  stage.Scroll("Label", 2);
  EXPECT_EQ(Heard(), "Card scroll");
}

struct Window : Component, HitFilter {
  // Lets hits count only inside this node's own box, which also holds for children that stick out
  // of it.
  bool LetsThrough(Vector2 pixel, const View* view) const override { return node().Get<Box>()->Contains(pixel, view); }
};

TEST_F(EventsTest, TheTopmostIsHitFirst) {
  stage.Frame();
  EXPECT_EQ(Under({500, 500}), "Label Button Card ");
  label.Get<Touchable>()->pointerTarget = false;
  EXPECT_EQ(Under({500, 500}), "Button Card ");
  // Alpha 0 alone doesn't stop hits; switching SetBlocksHits off does.
  button.Add<Group>().SetAlpha(0);
  EXPECT_EQ(Under({500, 500}), "Button Card ");
  button.Get<Group>()->SetBlocksHits(false);
  EXPECT_EQ(Under({500, 500}), "Card ");
  button.Get<Group>()->SetBlocksHits(true);

  Canvas& over = stage.Add("Over").Add<Canvas>([](Canvas& made) { made.SetOrder(5); });
  Add(over.node(), "Cover", {500, 500}, {100, 100});
  EXPECT_EQ(Under({500, 500}), "Button Card ");  // nothing tests that canvas
  // A canvas takes part through a tester of its own. Then its order counts: with 5 Cover comes
  // first, with -5 it comes after the card.
  over.node().Add<PointerTester>();
  EXPECT_EQ(Under({500, 500}), "Cover Button Card ");
  over.SetOrder(-5);
  EXPECT_EQ(Under({500, 500}), "Button Card Cover ");
  over.node().SetActive(false);

  // The card and its children now belong to this canvas, so the outer tester no longer finds them
  // until the card gets its own.
  Canvas& nested = card.Add<Canvas>();
  EXPECT_EQ(Under({500, 500}), "");
  card.Add<PointerTester>();
  EXPECT_EQ(Under({500, 500}), "Button Card ");
  EXPECT_EQ(Hits::First({500, 500}).tester->canvas(), &nested);

  card.Add<Window>();
  // Reaches from 0 to 1000, while the card ends at 700. The button lies under 690 and 710 alike,
  // but the card's Window stops the second.
  button.Get<Box>()->SetSize({1000, 40});
  EXPECT_EQ(Under({690, 500}), "Button Card ");
  EXPECT_EQ(Under({710, 500}), "");
}

// Stands at the origin and looks forward: a metre is a hundred pixels.
struct Eye : Component, View {
  Vector2 PixelSize() const override { return {800, 600}; }
  // A metre counts 100 pixels from the middle at {400, 300}, and z stays as the depth. Through
  // undoes this: pixel {500, 500} is the ray at x = 1, y = 2.
  Vector3 ToScreen(Vector3 at) const override { return {at.x * 100 + 400, at.y * 100 + 300, at.z}; }
  Ray Through(Vector2 pixel) const override { return {{(pixel.x - 400) / 100, (pixel.y - 300) / 100, 0}, Forward}; }
};

TEST_F(EventsTest, CanvasesOfACameraAndInTheWorld) {
  auto& eye = stage.Add("Eye").Add<Eye>();
  canvas.SetKind(Canvas::Kind::Camera);
  canvas.SetCamera(&eye);
  EXPECT_EQ(canvas.node().Get<Box>()->size(), (Vector2{800, 600}));
  EXPECT_EQ(Under({500, 500}), "Label Button Card ");

  Canvas& board = stage.Add("Board").Add<Canvas>([&](Canvas& made) {
    made.SetKind(Canvas::Kind::World);
    made.SetCamera(&eye);
    made.node().Need<Box>().SetSize({100, 100});
    // Scaled by 0.01, the board's 100 units are one metre, from 0.5 to 1.5 across and 1.5 to 2.5
    // up. Eye shows that at 450 to 550 both ways, around the pixel tested.
    made.node().SetLocalPose({1, 2, 5}, {}, One * 0.01f);
  });
  board.node().Add<PointerTester>();
  board.node().Add<RayTester>();
  Add(board.node(), "Chalk", {50, 50}, {100, 100});
  EXPECT_EQ(Under({500, 500}), "Chalk Label Button Card ");  // it is nearer
  board.node().SetPosition({1, 2, 200});
  EXPECT_EQ(Under({500, 500}), "Label Button Card Chalk ");
  // Now the back of the board faces Eye, and it is passed over until fromBehind is set.
  board.node().SetRotation(Quaternion::Around(Up, 180));
  EXPECT_EQ(Under({500, 500}), "Label Button Card ");
  board.node().Get<PointerTester>()->fromBehind = true;
  EXPECT_EQ(Under({500, 500}), "Label Button Card Chalk ");

  // Coming from Eye's side, this ray meets the back; fromBehind is set on the PointerTester and
  // doesn't help a ray here. The next one starts at z = 210 and goes the other way: 10 metres to
  // the board at 200, met at x = 1.2.
  EXPECT_FALSE(Hits::FirstAlong(Ray{{1, 2, 190}, Forward}));
  Hit hit = Hits::FirstAlong(Ray{{1.2f, 2, 210}, -Forward});
  ASSERT_TRUE(hit);
  EXPECT_NEAR(hit.distance, 10, 0.001f);
  EXPECT_NEAR(hit.place.x, 1.2f, 0.001f);
}

}  // namespace
