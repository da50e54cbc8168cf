/*
 * Keeps a small view of the room in the editor's upper right corner and closes the editor when it
 * is clicked. While the pane is enabled, Aim runs before each camera draws and narrows its
 * viewport to the pane's rectangle. The cameras it has narrowed are remembered in aimed_, so that
 * OnDisable can give them the whole screen back.
 */
#include "app/blocks/workspace/ScenePane.h"

#include "app/blocks/workspace/CommandsManager.h"
#include "app/blocks/workspace/EditorToolbar.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/screen/DeviceManager.h"
#include "engine/interface/controls/Control.h"
#include "engine/render/Camera.h"
#include "engine/scene/Screen.h"

using namespace Quelt::UI;
using Quelt::Creator::CreatorUI;

namespace {
constexpr Rect Whole{0, 0, 1, 1};
}

// The node is created hidden and stays so here; whoever builds the pane sizes and shows it.
ScenePane& ScenePane::Build(Node& editor) {
  Node& node = editor.AddHiddenChild("ScenePane");
  node.Add<Box>().SetAnchors({1, 1}).SetPivot({1, 1}).SetAnchoredPosition({0, -EditorToolbar::Height()});
  node.Add<::Canvas>();
  node.Add<PointerTester>();
  CommandsManager& manager = *CommandsManager::Instance;
  // Fully transparent: it draws nothing, but gives the button an area as large as the pane.
  Image& area = node.AddChild("Enter").Add<Image>([](Image& image) { image.SetColor({0, 0, 0, 0}); });
  area.box().Fill();
  ::Button& enter = area.node().Add<::Button>([&](::Button& made) {
    made.target = area;
    made.tinted = false;
  });
  enter.clicked.Listen({&manager, &CommandsManager::Close});
  QueltTooltipTarget::Explain(&enter, "flow.scene.tip");
  QueltButton& button =
      CreatorUI::IconButton(node, "Go", "fullscreen", "flow.scene.tip", {&manager, &CommandsManager::Close},
                            ControlSize::Medium, ButtonVariant::Secondary);
  button.node().Need<Box>().SetAnchors({1, 0}).SetPivot({1, 0}).SetAnchoredPosition({-8, 8}).SetSize({44, 44});
  ScenePane& pane = node.Add<ScenePane>();
  Instance = &pane;
  return pane;
}

// Takes 24% of the editor's width within limits, in the shape of the screen. An editor of 2000 by
// 1000 on a screen of 1920 by 1080 gives 480 by 270. The height stops at half the editor. The
// check of screen.x also keeps the division below from a zero.
Vector2 ScenePane::SizeIn(const Box& editor) {
  constexpr float Wide = 1590, Share = 0.24f, Least = 380, Most = 520;
  const Vector2 room = editor.size(), screen = Screen::Size();
  if (DeviceManager::IsMobile() || room.x < Wide || screen.x <= 0) return {};
  const float width = std::clamp(room.x * Share, Least, Most);
  return {width, std::min(width * screen.y / screen.x, room.y / 2)};
}

void ScenePane::OnEnable() { Camera::beforeEach().Listen(this, &ScenePane::Aim); }

void ScenePane::OnDisable() {
  Camera::beforeEach().Stop(this);
  // The list is emptied in the same step, so the next enabling begins afresh. A camera may have
  // been destroyed since, hence the check.
  for (const Ref<Camera>& camera : std::exchange(aimed_, {})) {
    if (camera) camera->viewport = Whole;
  }
}

void ScenePane::Aim(Camera& camera) {
  // A camera that draws into a texture isn't seen on the screen and keeps its viewport.
  if (camera.target()) return;
  if (std::ranges::find(aimed_, Ref<Camera>(camera)) == aimed_.end()) {
    // A camera with a viewport of its own is left alone. This is asked only before it is taken on,
    // as afterwards the viewport is ours.
    if (camera.viewport != Whole) return;
    aimed_.emplace_back(camera);
  }
  const auto corners = node().Need<Box>().Corners();
  const Vector2 screen = Screen::Size();
  const Vector3 low = corners[0], size = corners[2] - corners[0];
  // Viewports are fractions of the screen: a pane from (1440, 810) to (1920, 1080) on 1920 by 1080
  // becomes {0.75, 0.75, 0.25, 0.25}.
  camera.viewport = {low.x / screen.x, low.y / screen.y, size.x / screen.x, size.y / screen.y};
}
