/*
 * Times three things about the interface kit: building a screen of settings, changing theme and
 * language, and moving a long list of cards. Each measure makes its own KitScreen, fills its root
 * and then times only the part that it is about. The times come in seconds, hence the factor of
 * 1000 before they are returned as ms.
 */
#include "app/Start.h"
#include "app/interface/cards/QueltCardFactory.h"
#include "app/interface/focus/QueltField.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/widgets/lists/QueltScroll.h"
#include "engine/interface/controls/DropDown.h"
#include "engine/interface/graphics/CanvasPicture.h"
#include "tests/bench/Bench.h"
#include "tests/support/engine/Stage.h"

using namespace Quelt::UI;
using Factory = QueltUIFactory;

namespace {

// The stage is declared before the root because members are made in that order, and the root is a
// node of that stage.
struct KitScreen {
  Stage stage{StartQuelt};
  Node& root = stage.Add("Screen");
  KitScreen() {
    root.Add<Canvas>([](Canvas& canvas) { canvas.SetScaler({Canvas::Scaling::Match, {1920, 1080}}); });
    root.Add<PointerTester>();
    stage.Run(0.1);
  }
  ScrollView& List() {
    ScrollView& list = Factory::ScrollView(root, "List");
    Factory::Stretch(*list.node().Get<Box>());
    return list;
  }
};

// A screen of settings: each row with its label and a control of one of four kinds.
void FillSettings(Node& content) {
  Factory::Column(content, 8);
  for (int i = 0; i < 60; ++i) {
    Node& row = Factory::Rect(content, "Row");
    Factory::Row(row, 16);
    Factory::Size(Factory::Text(row, "Label", TextRole::Body, "common.confirm"), 300);
    // Sixty rows in turns of four give 15 controls of each kind; row 5, for example, gets a
    // slider.
    switch (i % 4) {
      case 0: Factory::Switch(row, "Switch", "common.yes"); break;
      case 1: Factory::Slider(row, "Slider", 0.5f); break;
      case 2: Factory::Dropdown(row).SetOptions(std::vector<std::string>{"One", "Two", "Three"}); break;
      case 3: Factory::Field(row, "Field", "common.close", "common.pleaseWait"); break;
    }
  }
}

}  // namespace

// From nothing to laid out.
MEASURE("kit.screen", "ms") {
  KitScreen screen;
  double best = 1e9;
  for (int i = 0; i < 20; ++i) {
    ScrollView* list = nullptr;
    // Only the building and the layout are timed. The pointer brings the list out of the lambda,
    // so that it can be removed off the clock.
    best = std::min(best, Quickest(1, [&] {
                      list = &screen.List();
                      FillSettings(*list->content());
                      Layout::Update();
                    }));
    // Without this, each pass would lay out the lists of all passes before it as well.
    DestroyNow(list->node());
    screen.stage.Frame();
  }
  return 1000 * best;
}

// A thousand labels with keys and as many graphics, when the look and then the language change.
MEASURE("kit.theme", "ms") {
  KitScreen screen;
  for (int i = 0; i < 1000; ++i) {
    Image& plate = Factory::Panel(screen.root, "Plate", ColorRole::Surface, 10);
    Factory::Text(plate, "Label", TextRole::Body, "common.confirm");
  }
  screen.stage.Frame();
  bool french = false;
  return 1000 * Quickest(50, [&] {
           QueltThemes::Raise();
           // The flag flips in each run, first to French and then to English, so no run asks for
           // the language that the run before it has set.
           QueltLoc::SetLanguage((french = !french) ? "fr" : "en");
         });
}

// A frame while a thousand cards go by, up to what the device is given.
MEASURE("kit.scroll", "ms") {
  KitScreen screen;
  ScrollView& list = screen.List();
  list.content()
      ->node()
      .Add<GridLayout>()
      .SetCell({QueltCardFactory::CellWidth, QueltCardFactory::CellHeight})
      .SetSpacing({20, 20});
  for (int i = 0; i < 1000; ++i) {
    QueltCardView& card =
        *QueltCardFactory::Build(*list.content(), QueltThemes::Current(), 1, "common.ok", "common.close");
    card.title->SetText("Card " + std::to_string(i));
  }
  QueltScrollCanvas::Isolate(&list);
  auto frame = [&] {
    screen.stage.Frame();
    UpdateOverlays();
  };
  // These frames are not timed, so what is only made at the beginning stays out of the result.
  for (int i = 0; i < 10; ++i) frame();
  float place = 0;
  return 1000 * Quickest(200, [&] {
           // The place grows by 7 in each run, to 7, 14, 21 and so on, so every timed frame has a
           // list that has moved.
           list.content()->SetAnchoredPosition({0, place += 7});
           frame();
         });
}
