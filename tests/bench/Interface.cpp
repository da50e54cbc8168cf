#include <epoxy/gl.h>

#include "engine/device/Device.h"
#include "engine/device/RenderTarget.h"
#include "engine/interface/canvas/Canvas.h"
#include "engine/interface/canvas/Group.h"
#include "engine/interface/canvas/HitTester.h"
#include "engine/interface/canvas/LayoutGroup.h"
#include "engine/interface/graphics/CanvasPicture.h"
#include "engine/interface/graphics/Image.h"
#include "engine/interface/graphics/Label.h"
#include "engine/scene/Screen.h"
#include "tests/bench/Bench.h"
#include "tests/support/engine/Stage.h"

namespace {

// Ten thousand nodes, a thousand of them images and texts on a canvas, with the mouse over them.
struct CalmScene {
  Stage stage;
  CalmScene() {
    for (int i = 0; i < 9000; ++i) stage.Add("Thing");
    Node& canvas = stage.Add("Canvas").Add<Canvas>().node();
    auto sprite = Make<Sprite>(ShapeOf{.radius = 10}, Vector2{24, 24}, SpriteBorders{10, 10, 10, 10});
    for (int i = 0; i < 500; ++i) {
      Node& node = canvas.AddChild("Button");
      node.Need<Box>().SetShape(
          {.position = {static_cast<float>(i % 20) * 50 - 500, static_cast<float>(i / 20) * 20 - 250},
           .sizeDelta = {48, 18}});
      node.Add<Image>().SetSprite(sprite).SetMode(Image::Mode::Sliced);
      Label& label = node.AddChild("Label").Add<Label>();
      label.box().Fill();
      label.SetSize(11.5f).SetText("Button " + std::to_string(i));
    }
    canvas.Add<PointerTester>();
    stage.ClickAt({960, 540});
    for (int i = 0; i < 10; ++i) Frame();
  }
  void Frame() {
    stage.Frame();
    UpdateOverlays();
  }
};

}  // namespace

// Those over a card as large as the screen, at 1920 x 1080, until the picture is complete.
MEASURE("draw.canvas", "ms", Alone) {
  CalmScene scene;
  Screen::Set({1920, 1080});
  Node& card = scene.stage.Find("Canvas").AddChild("Card");
  card.Need<Box>().Fill();
  card.Add<Image>()
      .SetSprite(Make<Sprite>(ShapeOf{.radius = 16}, Vector2{36, 36}, SpriteBorders{16, 16, 16, 16}))
      .SetMode(Image::Mode::Sliced)
      .SetColor({0, 0, 0.5f, 1});
  card.SetIndex(0);
  auto target = Make<RenderTarget>(1920, 1080);
  TargetScope scope(*target);
  return 1000 * Quickest(30, [&] {
           DrawOverlays();
           glFinish();
         });
}

MEASURE("frame.calm", "ms") {
  CalmScene scene;
  return 1000 * Quickest(500, [&] { scene.Frame(); });
}

MEASURE("frame.calm.allocations", "a frame") {
  CalmScene scene;
  size_t before = Allocations();
  for (int i = 0; i < 100; ++i) scene.Frame();
  return static_cast<double>(Allocations() - before) / 100;
}

// All of them move by one unit in each frame, as in a list that scrolls.
MEASURE("canvas.scroll", "ms") {
  CalmScene scene;
  Box& box = scene.stage.Find("Canvas").AddChild("Content").Need<Box>();
  std::vector<Node*> buttons;
  for (Node* child : scene.stage.Find("Canvas").children()) {
    if (child->name == "Button") buttons.push_back(child);
  }
  for (Node* button : buttons) button->SetParent(&box.node());
  scene.Frame();
  float place = 0;
  return 1000 * Quickest(100, [&] {
           box.SetAnchoredPosition({0, place += 1});
           scene.Frame();
         });
}

MEASURE("canvas.fade", "ms") {
  CalmScene scene;
  Group& group = scene.stage.Find("Canvas").Add<Group>();
  float alpha = 0;
  return 1000 * Quickest(100, [&] {
           group.SetAlpha(alpha = alpha > 0.9f ? 0.1f : alpha + 0.01f);
           scene.Frame();
         });
}

// Twenty lists of twenty-five rows, each row with nine texts: one of them changes.
MEASURE("layout.one", "ms") {
  Stage stage;
  Node& canvas = stage.Add("Canvas").Add<Canvas>().node();
  std::vector<Label*> all;
  canvas.Add<RowLayout>();
  for (int i = 0; i < 20; ++i) {
    Node& list = canvas.AddChild("List");
    list.Add<ColumnLayout>().SetExpand(true, false);
    for (int j = 0; j < 25; ++j) {
      Node& row = list.AddChild("Row");
      row.Add<RowLayout>().SetSpacing(4);
      for (int k = 0; k < 9; ++k) {
        all.push_back(&row.AddChild("Text").Add<Label>());
        all.back()->SetText("Text " + std::to_string(k));
      }
    }
  }
  Layout::Update();
  size_t next = 0;
  return 1000 * Quickest(2000, [&] {
           all[next * 7 % all.size()]->SetText("Number " + std::to_string(next));
           ++next;
           Layout::Update();
         });
}

MEASURE("layout.block", "ms") {
  Stage stage;
  Node& canvas = stage.Add("Canvas").Add<Canvas>().node();
  int number = 0;
  return 1000 * Quickest(500, [&] {
           Node& block = canvas.AddChild("Block");
           block.Add<ColumnLayout>().SetPadding({8, 8, 4, 4});
           block.Add<ContentFitter>().SetWidth(ContentFitter::Preferred).SetHeight(ContentFitter::Preferred);
           for (int i = 0; i < 3; ++i) {
             Node& row = block.AddChild("Row");
             row.Add<RowLayout>().SetSpacing(4);
             row.AddChild("Icon").Add<LayoutSize>().SetMinWidth(20).SetMinHeight(20);
             row.AddChild("Text").Add<Label>().SetText("when touched " + std::to_string(++number));
             if (i < 2) row.AddChild("Gap").Add<LayoutSize>().SetFlexibleWidth(1);
           }
           Layout::Rebuild(block);
           DestroyNow(block);
         });
}
