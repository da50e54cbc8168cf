/*
 * Measures the block workspace with a page of 500 blocks: opening it, dragging a script over it
 * and typing into a field. The three measures build the same Editor and count in its Frame, which
 * is a stage frame plus the painting of overlays. Dragging and typing first take the quickest of
 * fifty calm frames and subtract it, so they return only what the action adds.
 */
#include <cstdio>

#include "app/Start.h"
#include "app/blocks/workspace/canvas/FieldTyping.h"
#include "app/blocks/workspace/canvas/Workspace.h"
#include "engine/interface/canvas/HitTester.h"
#include "engine/interface/graphics/CanvasPicture.h"
#include "engine/scene/Screen.h"
#include "tests/bench/Bench.h"
#include "tests/support/app/Blocks.h"
#include "tests/support/engine/Stage.h"

namespace {

// Scripts of 20 blocks with loops, conditions and sums in them.
UnifiedPageDocument Page(int blocks) {
  UnifiedPageDocument page;
  page.PageId = "page";
  for (int script = 0; script < blocks / 20; ++script) {
    Blocks below;
    // A round makes six blocks: sum, comparison, condition, the wait inside it, loop and message.
    // Three rounds, the last wait and the starting event make 20.
    for (int i = 0; i < 3; ++i) {
      UnifiedBlock sum = Block("operators_sum", {{"left", script}, {"right", i}});
      UnifiedBlock more = Block("operators_greater_than", {{"left", sum}, {"right", 3}});
      UnifiedBlock choice =
          Block("control_if", {{"condition", more}}, {{Block("control_wait_seconds", {{"seconds", 0.5}})}});
      below.push_back(Block("control_repeat", {{"count", 10 + i}}, {{choice}}));
      below.push_back(Block("players_show_message", {{"message", "Number " + std::to_string(script * 10 + i)}}));
    }
    below.push_back(Block("control_wait_seconds", {{"seconds", 1}}));
    page.Roots.push_back(Script("events_when_page_starts", {}, below));
    // Five scripts stand in a row, and further rows go down into negative y. Script 7 lands at x =
    // 2 * 700 + 40 = 1440 and y = -900 - 40 = -940.
    page.Roots.back().X = static_cast<float>(script % 5 * 700 + 40);
    page.Roots.back().Y = static_cast<float>(-(script / 5) * 900 - 40);
  }
  return page;
}

// A workspace on a screen of 1920 x 1080. The stage is declared first, as the rest is built into
// it, and `workspace` only points at what Build returned.
struct Editor {
  Stage stage{StartQuelt};
  Workspace* workspace;
  Editor() {
    Screen::Set({1920, 1080});
    Node& root = stage.Add("Screen");
    root.Add<Canvas>();
    root.Add<PointerTester>();
    Node& edit = root.AddChild("EditUI");
    edit.Add<Box>().Fill();
    workspace = &Workspace::Build(edit, root.AddChild("Over").Add<Box>().Fill());
    workspace->board().viewport().Fill(312, 0, 0, 65);
    Texture::White();  // the device takes its time to begin
    stage.Run(0.5);
  }
  // In milliseconds, with the painting of what has changed.
  double Frame() {
    // Runs once, so that one call is one frame and the callers can add up the results.
    return Quickest(1,
                    [&] {
                      stage.Frame();
                      UpdateOverlays();
                    }) *
           1000;
  }
};

}  // namespace

// From the click until all of it is seen; the longest frame beside it.
MEASURE("editor.open", "ms") {
  Editor editor;
  CobbleShapes::Masks();  // as the room has them ready
  UnifiedPageDocument page = Page(500);
  double quickest = 1e9, longest = 1e9;
  size_t count = 0;
  for (int run = 0; run < 5; ++run) {
    double whole = 0, most = 0;
    for (int frame = 0; frame < 60; ++frame) {
      double took = Quickest(1, [&] {
        if (frame == 0) {
          editor.workspace->Show(page);
          editor.workspace->board().Fit();
        }
      });
      // `took` is in seconds up to here and Frame answers in milliseconds. Only frame 0 has work
      // of its own to add, showing and fitting the page.
      took = took * 1000 + editor.Frame();
      most = std::max(most, took);
      whole += took;
      if (editor.workspace->Ready()) break;
    }
    // The two minima are kept apart, so the longest frame printed may come from another run than
    // the time returned.
    quickest = std::min(quickest, whole);
    longest = std::min(longest, most);
    count = editor.workspace->Count();
    // Empties the workspace and draws it once, so the next run doesn't start from a page already
    // shown. The count has to be read before this.
    editor.workspace->Show({});
    editor.Frame();
  }
  std::printf("  %zu blocks, the longest frame takes %.1f ms\n", count, longest);
  return quickest;
}

// 50 blocks over 500: what a frame costs more than one in which nothing happens.
MEASURE("editor.drag", "ms") {
  Editor editor;
  UnifiedPageDocument page = Page(500);
  Blocks long_;
  for (int i = 0; i < 49; ++i) long_.push_back(Block("control_wait_seconds", {{"seconds", i}}));
  // Goes in front because the drag below takes hold of the first stack. The event and its 49 waits
  // are the fifty blocks.
  page.Roots.insert(page.Roots.begin(), Script(Block("events_when_page_starts"), long_));
  page.Roots[0].X = 300;
  page.Roots[0].Y = -40;
  editor.workspace->Show(page);
  editor.stage.Run(0.5);
  double calm = 1e9, moving = 0;
  for (int i = 0; i < 50; ++i) calm = std::min(calm, editor.Frame());
  const BlockView& head = *editor.workspace->stacks()[0]->blocks.front();
  Vector3 at = head.stack->node().world().Point({head.corner.x + 8, head.corner.y - 30, 0});
  Vector2 from{at.x, at.y};
  editor.stage.MoveMouse(from);
  editor.stage.HoldMouse(true);
  // The held pointer is brought 40 to the right before the clock runs. The first queued event has
  // the same position, and the following ones go on from there.
  editor.stage.MoveMouse(from + Vector2{40, 0});
  constexpr int Frames = 200;
  for (int i = 0; i < Frames; ++i) {
    Input::Queue(MouseEvent{nullptr, {.position = from + Vector2{40 + i * 3.0f, i * -2.0f}, .buttons = 1}});
    moving += editor.Frame();
  }
  if (!editor.workspace->dragging()) std::printf("  nothing is dragged\n");
  editor.stage.HoldMouse(false);
  return moving / Frames - calm;
}

// What a typed letter adds to a frame, as the average of sixty letters against the quickest calm
// frame.
MEASURE("editor.type", "ms") {
  Editor editor;
  editor.workspace->Show(Page(500));
  editor.stage.Run(0.5);
  double calm = 1e9, typing = 0;
  for (int i = 0; i < 50; ++i) calm = std::min(calm, editor.Frame());
  BlockView* found = nullptr;
  // The callback overwrites `found` each time, so the block visited last is the one typed into.
  editor.workspace->stacks()[0]->blocks[0]->stack->blocks[2]->Each([&](BlockView& block) { found = &block; });
  found->inputs[0].field->Press();
  constexpr int Letters = 60;
  for (int i = 0; i < Letters; ++i) {
    // One letter is queued for each frame, so none shares its cost with another.
    Input::Queue(TextEvent{"a"});
    typing += editor.Frame();
  }
  return typing / Letters - calm;
}
