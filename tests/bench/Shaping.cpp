/*
 * Measures three costs of editing in milliseconds: opening the inspector for 200 selected
 * pictures, pulling a slider for one picture, and tracing the edges of a large mesh. The first two
 * fill a room through ShapedGallery and select in the one editing session that QueltEditPresenter
 * holds, so a selection stays until it is taken back. The third needs only a stage and a mesh
 * built by hand. Besides its time, each checks a condition with Expect.
 */
#include <ctime>

#include "app/Start.h"
#include "app/interface/focus/EditMode.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/editing/QueltEditTarget.h"
#include "app/making/panels/QueltInspectorTabs.h"
#include "app/space/physics/HullTrace.h"
#include "base/Workers.h"
#include "engine/interface/controls/Slider.h"
#include "engine/scene/Clock.h"
#include "engine/shapes/MeshShape.h"
#include "tests/bench/Bench.h"
#include "tests/support/engine/Stage.h"

using namespace Quelt::Creator;

namespace {

// Pictures with settings of their own, all selected.
struct ShapedGallery {
  Stage stage{StartQuelt};
  std::vector<RuntimeMadeObject*> things;

  explicit ShapedGallery(int count) {
    Node& room = stage.Add("Room");
    EditMode::editors->Add([] { return true; });
    auto& session = QueltEditPresenter::Ensure().Session();
    session.SetCanEdit(true);
    session.SetEditing(true);
    for (int i = 0; i < count; ++i) {
      Node& node = *Templates::Make("SceneMaker/ImagePrefab.prefab", &room);
      node.SetActive(true);
      auto* thing = node.Get<RuntimeMadeObject>();
      thing->mytype = "myimage";
      // Reach runs from 1 to 7 and starts again: picture 0 gets 1, picture 6 gets 7, picture 7
      // gets 1. A selection of many thus holds differing values.
      thing->SetElementBlob(R"({"reach":)" + std::to_string(i % 7 + 1) + "}");
      things.push_back(thing);
    }
    stage.Run(0.5);
  }
  // Takes the first count things. It toggles each, so it expects an empty selection, and count may
  // not exceed the size of the gallery.
  void Select(size_t count) {
    auto& session = QueltEditPresenter::Ensure().Session();
    for (size_t i = 0; i < count; ++i)
      session.ToggleSelect(things[i]->node().Get<QueltEditTarget>(), Clock::RealTime());
  }
};

}  // namespace

// The frame in which the page of all of them is there.
MEASURE("inspector.many", "ms") {
  double best = 1e30;
  ShapedGallery gallery(200);
  for (int run = 0; run < 3; ++run) {
    // The page of a single thing is opened and the selection emptied outside the timing, so that
    // each run starts from the same state.
    gallery.Select(1);
    gallery.stage.Run(0.5);
    QueltInspectorTabs::Open("look");
    gallery.stage.Run(0.5);
    QueltEditPresenter::Ensure().Session().Deselect();
    gallery.stage.Run(0.1);
    gallery.Select(200);
    best = std::min(best, Quickest(1, [&] {
                      QueltInspectorTabs::Open("look");
                      gallery.stage.Frame();
                    }));
    Expect(gallery.stage.Find("lookContainer/Many").shown(), "The page is that of one thing");
    QueltEditPresenter::Ensure().Session().Deselect();
    gallery.stage.Run(0.5);
  }
  return best * 1000;
}

// A slider that is pulled for ten seconds: what a frame costs for that, and what the room hears of it.
MEASURE("look.drag", "ms", Alone) {
  ShapedGallery gallery(1);
  gallery.Select(1);
  gallery.stage.Run(0.5);
  QueltInspectorTabs::Open("look");
  gallery.stage.Run(0.5);
  Slider& reach = *gallery.stage.Find("lookContainer/look.reach").Below<Slider>();
  int calls = 0;
  RuntimeMadeObject::Changing->Listen(&reach, [&](RuntimeMadeObject&) { ++calls; });
  double spent = 0;
  for (int frame = 0; frame < 600; ++frame) {
    // Values go from 0.1 to 29.0 and then start over: frame 289 gives 29.0, frame 290 gives 0.1.
    // No two frames in a row set the same value. Only the setting is timed, not the frame after
    // it.
    spent += Quickest(1, [&] { reach.SetValue(static_cast<float>(frame % 290) / 10 + 0.1f); });
    gallery.stage.Frame();
  }
  // 60 calls in 600 frames are one for every ten.
  Expect(calls > 20 && calls <= 60, "It is told too often, or not at all");
  return spent * 1000 / 600;
}

// The edges of a million triangles, from the question to the answer, while frames go on.
MEASURE("outline.trace", "ms") {
  Stage stage{StartQuelt};
  // 708 x 708 cells of two triangles make 1,002,528.
  constexpr uint32_t Side = 708;
  std::vector<Vector3> corners;
  std::vector<uint32_t> indices;
  for (uint32_t y = 0; y <= Side; ++y) {
    // Heights form a chessboard of 8 x 8 corners: x = 7 in the first row lies at 0, x = 8 at 1.
    for (uint32_t x = 0; x <= Side; ++x)
      corners.push_back({static_cast<float>(x), static_cast<float>((x / 8 + y / 8) % 2), static_cast<float>(y)});
  }
  for (uint32_t y = 0; y < Side; ++y) {
    for (uint32_t x = 0; x < Side; ++x) {
      // A row has Side + 1 corners, so cell (0, 1) starts at 709. Its two triangles share the
      // diagonal from at + 1 to at + Side + 1.
      const uint32_t at = y * (Side + 1) + x;
      indices.insert(indices.end(), {at, at + Side + 1, at + 1, at + 1, at + Side + 1, at + Side + 2});
    }
  }
  const auto shape = MeshShape::Of(std::move(corners), std::move(indices));
  shape->Cook(false);
  double longest = 0;  // of this thread's own time: others may use the machine
  const auto worked = [] {
    timespec now{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
    return static_cast<double>(now.tv_sec) + static_cast<double>(now.tv_nsec) * 1e-9;
  };
  const double all = Quickest(1, [&] {
    const auto trace = HullTrace::Of(shape, false);
    // The answer comes while frames run, so the whole wait is the result, and the longest single
    // frame is kept for the check below.
    while (!trace->lines) {
      const double before = worked();
      stage.Frame();
      longest = std::max(longest, worked() - before);
    }
  });
  Expect(longest < 0.016, "A frame waits for it");
  return all * 1000;
}
