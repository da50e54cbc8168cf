#include "engine/interface/Canvas.h"
#include "engine/interface/LayoutGroup.h"
#include "tests/bench/Bench.h"
#include "tests/support/engine/Stage.h"

namespace {

struct Words : Component, Sizer {
  float length = 40;
  void OnEnable() override {
    node().Need<Box>();
    Layout::Mark(node());
  }
  void SetLength(float value) {
    length = value;
    Layout::Mark(node());
  }
  Sizes Wants(int axis) override { return {-1, axis ? 20 : length, -1}; }
};

}  // namespace

// Twenty lists of twenty-five rows, each row with nine texts: one text gets another width.
MEASURE("layout.one", "ms") {
  Stage stage;
  Node& canvas = stage.Add("Canvas").Add<Canvas>().node();
  std::vector<Words*> all;
  canvas.Add<RowLayout>();
  for (int i = 0; i < 20; ++i) {
    Node& list = canvas.AddChild("List");
    list.Add<ColumnLayout>().SetExpand(true, false);
    for (int j = 0; j < 25; ++j) {
      Node& row = list.AddChild("Row");
      row.Add<RowLayout>().SetSpacing(4);
      for (int k = 0; k < 9; ++k) all.push_back(&row.AddChild("Text").Add<Words>());
    }
  }
  Layout::Update();
  size_t next = 0;
  float length = 40;
  return 1000 * Quickest(2000, [&] {
    all[next++ * 7 % all.size()]->SetLength(length += 0.5f);
    Layout::Update();
  });
}

MEASURE("layout.block", "ms") {
  Stage stage;
  Node& canvas = stage.Add("Canvas").Add<Canvas>().node();
  return 1000 * Quickest(500, [&] {
    Node& block = canvas.AddChild("Block");
    block.Add<ColumnLayout>().SetPadding({8, 8, 4, 4});
    block.Add<ContentFitter>().SetWidth(ContentFitter::Preferred).SetHeight(ContentFitter::Preferred);
    for (int i = 0; i < 3; ++i) {
      Node& row = block.AddChild("Row");
      row.Add<RowLayout>().SetSpacing(4);
      row.AddChild("Icon").Add<LayoutSize>().SetMinWidth(20).SetMinHeight(20);
      row.AddChild("Text").Add<Words>();
      if (i < 2) row.AddChild("Gap").Add<LayoutSize>().SetFlexibleWidth(1);
    }
    Layout::Rebuild(block);
    DestroyNow(block);
  });
}
