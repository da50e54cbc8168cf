/*
 * Keeps a prompt at a web page in the space, by which Grow opens the page's address in
 * QueltWebWindow.
 */
#include "app/classroom/props/QueltWebBoard.h"

#include "app/classroom/props/QueltWebWindow.h"
#include "app/interface/focus/EditMode.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/people/pointing/QueltGrowPrompt.h"
#include "base/Text.h"
#include "engine/render/Renderer.h"
#include "engine/scene/Clock.h"

QueltWebBoard& QueltWebBoard::Adopt(WebPage& page) { return page.node().Need<QueltWebBoard>(); }

std::string QueltWebBoard::Url() const {
  const std::string now = page_ ? Text::Trim(page_->address()) : "";
  // A blank page counts as one without an address, so initial stands in; if that is empty too,
  // OnFrame turns the prompt off and Grow does nothing.
  return now.empty() || now == "about:blank" ? Text::Trim(initial) : now;
}

Bounds QueltWebBoard::Area() const {
  Bounds area;
  for (const MeshRenderer* drawn : node().AllBelow<MeshRenderer>(false)) area.Add(drawn->WorldBounds());
  // With nothing drawn, a cube of one metre around the node: at x = 2 it reaches from 1.5 to 2.5.
  return area.Empty() ? Bounds{node().position() - One / 2, node().position() + One / 2} : area;
}

bool QueltWebBoard::CanPressNow() { return !EditMode::IsOn() && !QueltWebWindow::IsOpen(); }

void QueltWebBoard::Grow() {
  if (const std::string address = Url(); !address.empty()) QueltWebWindow::Open(address);
}

void QueltWebBoard::OnFrame() {
  if (Clock::RealTime() < nextLook_) return;
  nextLook_ = Clock::RealTime() + 0.5;
  // The address is read afresh each time, so the prompt can come within half a second of the page
  // getting one.
  QueltGrowPrompt::Keep(node(), {.on = !DeviceManager::IsHeadset() && page_ && !Url().empty(),
                                 .reach = reach,
                                 .area = {this, [this](Bounds& area) { area = Area(); }},
                                 .canGrow = {this, [](bool& can) { can = CanPressNow(); }},
                                 .grow = {this, &QueltWebBoard::Grow},
                                 .above = true});  // below it one types another address
}
