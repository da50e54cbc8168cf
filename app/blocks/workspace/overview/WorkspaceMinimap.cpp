/*
 * Draws the page's blocks as coloured rectangles with the visible part over them, and moves the
 * view to where the map is pressed or dragged. AttachTo builds the toggle button and the panel,
 * then restores the saved visibility. A change in the workspace repaints the map while it is
 * shown. Paint leaves in world_ the area of the page that the map covers, and NavigateTo uses it
 * to turn a pointer position back into a place on the page.
 */
#include "app/blocks/workspace/overview/WorkspaceMinimap.h"

#include "app/blocks/workspace/EditorParts.h"
#include "app/blocks/workspace/ZoomPanel.h"
#include "app/blocks/workspace/look/CobbleTheme.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/panels/ToolButton.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/widgets/BarWord.h"
#include "base/data/Settings.h"

using namespace Quelt::UI;
using Quelt::Creator::CreatorUI;
using Factory = QueltUIFactory;
using T = CobbleTheme;

namespace {
constexpr Vector2 Size{240, 160};
constexpr float FromEdge = 12, Pad = 8, Between = 10, Around = 0.1f;  // around: share of the page beside it
}  // namespace

void WorkspaceMinimap::AttachTo(Workspace& workspace) {
  Node& node = workspace.node().AddChild("WorkspaceMinimap");
  // A box without size in the bottom right corner, from which both plates are placed.
  node.Add<Box>().SetAnchors({1, 0}).SetPivot({1, 0}).SetAnchoredPosition({}).SetSize({});
  WorkspaceMinimap& made = node.Add<WorkspaceMinimap>();
  auto plate = [&](std::string name, Vector2 at, Vector2 size) -> Node& {
    Image& image = Factory::Panel(node, std::move(name), ColorRole::Surface, 10);
    CreatorUI::PlainEdge(image);
    image.box().SetAnchors({1, 0}).SetPivot({1, 0}).SetAnchoredPosition(at).SetSize(size);
    return image.node();
  };
  const float button = EditorParts::PressHeight(), side = button + 2 * Pad;
  // Sits above the zoom panel, with Between as the gap.
  Node& corner = plate("ToggleButton", {-FromEdge, FromEdge + ZoomPanel::Height() + Between}, {side, side});
  made.button_ =
      Quelt::Creator::ToolButton(corner, "Map", "map", "flow.minimap.tip", {&made, &WorkspaceMinimap::Toggle});
  if (QueltPhoneSize::IsTablet()) BarWord::AddToTop(*made.button_, "flow.minimap.word");  // no finger reads its tip
  made.button_->node()
      .Need<Box>()
      .SetAnchors({0.5f, 0.5f})
      .SetPivot({0.5f, 0.5f})
      .SetSize({button, button})
      .SetAnchoredPosition({});
  // Stands left of the button: its right edge is 12 + side + 10 from the edge of the workspace.
  Node& panel = plate("Panel", {-FromEdge - side - Between, FromEdge}, Size);
  made.map_ = panel.AddChild("Content").Add<MinimapPicture>([&](MinimapPicture& map) { map.workspace = workspace; });
  made.map_->box().Fill(Pad, Pad, Pad, Pad);
  workspace.changed.Listen(&made, &WorkspaceMinimap::Draw);
  made.Show(Settings::Int(PrefsKey) != 0);
}

void WorkspaceMinimap::Draw() {
  // A hidden map skips its repaints; Show catches up by calling Draw after switching it on.
  if (map_->node().shown()) map_->Repaint();
}

void WorkspaceMinimap::Show(bool visible) {
  // The parent is the plate, so the background is hidden together with the map.
  map_->node().parent()->SetActive(visible);
  button_->SetSelected(visible);
  Draw();
}

void WorkspaceMinimap::Toggle() {
  bool visible = !map_->node().shown();
  Settings::SetInt(PrefsKey, visible);
  Settings::Save();
  Show(visible);
}

// ---- the map

void MinimapPicture::Add(std::vector<Part>& parts, const BlockView& block, Vector2 stack) {
  // A block's area counts from its stack, for nested blocks too, so the same stack position is
  // added at every depth. A block goes in before those inside it and is therefore painted under
  // them.
  Rect area = block.area();
  parts.push_back({{stack.x + area.x, stack.y + area.y, area.width, area.height}, block.color()});
  // A folded block is a single rectangle; what it holds is left out.
  if (block.folded()) return;
  for (const BlockSlot& input : block.inputs) {
    if (input.block) Add(parts, *input.block, stack);
  }
  for (const BlockView::Mouth& mouth : block.mouths) {
    for (const Own<BlockView>& below : mouth.blocks) Add(parts, *below, stack);
  }
}

void MinimapPicture::Paint(Brush& brush) {
  // Cleared first, so that each early return leaves world_ with no width, which NavigateTo takes
  // as nothing to navigate.
  parts_.clear();
  world_ = {};
  if (!workspace) return;
  for (const Ref<BlockStack>& stack : workspace->stacks()) {
    if (!stack || stack->lifted) continue;
    for (const Own<BlockView>& block : stack->blocks) Add(parts_, *block, stack->box().anchoredPosition());
  }
  if (parts_.empty()) return;
  // The bounds start from the view, so it stays on the map even when it is far from the blocks.
  Rect seen = workspace->board().Seen();
  Vector2 low{seen.x, seen.y}, high{seen.right(), seen.top()};
  for (const Part& part : parts_) {
    low = {std::min(low.x, part.area.x), std::min(low.y, part.area.y)};
    high = {std::max(high.x, part.area.right()), std::max(high.y, part.area.top())};
  }
  // A range 1000 wide gets 100 on either side, which makes world_ 1200 wide.
  Vector2 pad = (high - low) * Around;
  world_ = {low.x - pad.x, low.y - pad.y, high.x - low.x + 2 * pad.x, high.y - low.y + 2 * pad.y};
  Rect map = box().rect();
  // Width and height are scaled separately to fill the map, so the page's proportions can change.
  // At 224 units for a world of 1200, a block 120 wide becomes 22.4 wide.
  Vector2 scale{map.width / world_.width, map.height / world_.height};
  auto onMap = [&](const Rect& area) {
    return Rect{map.x + (area.x - world_.x) * scale.x, map.y + (area.y - world_.y) * scale.y,
                std::max(area.width * scale.x, 1.0f), std::max(area.height * scale.y, 1.0f)};
  };
  // No rectangle gets smaller than 1 by 1, so tiny blocks remain visible on a large page.
  for (const Part& part : parts_) brush.Fill(onMap(part.area), part.color);
  // Painted last and mostly transparent, so the blocks under it still show.
  brush.Fill(onMap(seen), T::Accent().WithAlpha(0.2f));
}

void MinimapPicture::NavigateTo(PointerEvent& event) {
  auto point = box().PointAt(event.position, event.pressView());
  if (!point || !workspace || world_.width <= 0) return;
  Rect map = box().rect();
  // Clamped, so a drag that leaves the map stops at its edge.
  Vector2 share{Clamp01((point->x - map.x) / map.width), Clamp01((point->y - map.y) / map.height)};
  Vector2 wanted{world_.x + share.x * world_.width, world_.y + share.y * world_.height};
  // The board moves against the view, and the distance on the page is multiplied by the zoom. With
  // the centre at 500, a wanted 700 and a zoom of 0.5, the pan is -100.
  workspace->board().Pan((workspace->board().Seen().center() - wanted) * workspace->board().zoom());
}
