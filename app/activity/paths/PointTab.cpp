/*
 * Builds the page on which a point is edited and carries out what is pressed there. Show lays out
 * the page from the point's block, and its fields, switches and group buttons write back through
 * Change, which saves a whole block. Moving and turning go through CreatorEdit::move instead and
 * leave the block alone. Tick keeps two labels up to date, which AddPlace and AddUses must have
 * created first.
 */
#include "app/activity/paths/PointTab.h"

#include "app/activity/paths/PathTab.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/making/panels/CreatorEdit.h"
#include "app/making/panels/KeepsName.h"
#include "base/Numbers.h"
#include "base/Text.h"
#include "engine/interface/controls/TextField.h"
#include "engine/scene/Clock.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using UI::QueltToasts;
using UI::ToastKind;

// ---- where it is

Task<> PointTab::MoveHere(Ref<RuntimeMadeObject> element) {
  CreatorEdit::Spot spot = CreatorEdit::Here();
  // A looked-at spot replaces just the place; the heading still comes from Here.
  if (const auto looked = CreatorEdit::Looked()) spot.place = *looked;
  // Waits for the outcome because the notice may appear only after a move that succeeded. Snap and
  // Turn don't wait and show nothing.
  const bool moved = co_await (*CreatorEdit::move)(element, spot.place, Quaternion::Around(Up, spot.heading));
  if (moved) QueltToasts::ShowKey("paths.point.moved", ToastKind::Success);
}

// Keeps the yaw alone: the rotation is built anew around Up, so any tilt is lost. Turn does the
// same.
void PointTab::Snap(RuntimeMadeObject& element) {
  const Node& node = element.node();
  (*CreatorEdit::move)(element, CreatorEdit::Floor(node.position(), 1.5f),
                       Quaternion::Around(Up, node.rotation().ToEuler().y))
      .Forget();
}

// The sum needs no wrapping, as a rotation repeats after 360 degrees: 350 + 45 = 395 faces the
// same way as 35.
void PointTab::Turn(RuntimeMadeObject& element, float degrees) {
  const Node& node = element.node();
  (*CreatorEdit::move)(element, node.position(), Quaternion::Around(Up, node.rotation().ToEuler().y + degrees))
      .Forget();
}

// ---- the page

template <class F>
void PointTab::Change(F change) {
  if (!feature()) return;
  // Works on a copy, so that what the callback leaves untouched is saved with its present value.
  PointBlock block = feature()->block();
  change(block);
  // Asked before saving, so that KeepPage depends on what the page showed before the change.
  const bool shown = QueltInspectorTabs::ShowsAll(*this);
  feature()->Save(block);
  if (shown) QueltInspectorTabs::KeepPage(*this);
}

void PointTab::Show(Node& page, QueltPoint& point) {
  const bool spawn = point.block().spawn;
  AddNameHead(page, point.element(), spawn ? "paths.kind.spawn" : "paths.kind.point",
              CreatorUI::C(spawn ? ColorRole::Success : ColorRole::Accent, {0, 1, spawn ? 0.0f : 1.0f, 1}),
              "paths.point.namePlaceholder", point.Name());
  AddPlace(page);
  AddGroup(page);
  AddUses(page);
  // Fills the labels at once, which were created empty. It has to come last, since Tick returns
  // early while either label is missing.
  Tick(point.element());
}

void PointTab::AddPlace(Node& page) {
  RuntimeMadeObject& element = feature()->element();
  const Action<> here(&element, [&element] { MoveHere(element).Forget(); });
  if (DeviceManager::IsMobile()) {
    Factory::FillWidth(
        CreatorUI::Button(page, "paths.point.placeHere", ButtonVariant::Primary, "pin_drop", here, ControlSize::Large));
    CreatorUI::Hint(page, "paths.point.placeHere.hint");
  }
  Box& facing = CreatorUI::LabelledRow(page, "paths.facing", InspectorTab::LabelWidth);
  facing_ = CreatorUI::Words(facing, "", TextRole::BodySmall);
  Factory::Size(*facing_, 44, 22, 0);
  CreatorUI::IconButton(facing, "Turn", "rotate_right", "paths.point.turn.tip",
                        {&element, [&element] { Turn(element, 45); }}, ControlSize::Small, ButtonVariant::Secondary);
  Box& row = CreatorUI::Row(page, "Place", 8, 36);
  row.node().Get<RowLayout>()->SetExpand(true, false);
  const auto add = [&](const char* key, const char* icon, const char* tip, const Action<>& press) {
    Factory::FillWidth(CreatorUI::Button(row, key, ButtonVariant::Secondary, icon, press, ControlSize::Small, tip));
  };
  // On mobile the large button above already does this, so the row leaves it out.
  if (!DeviceManager::IsMobile()) add("paths.point.moveHere", "pin_drop", "paths.point.moveHere.tip", here);
  add("paths.point.snap", "vertical_align_bottom", "paths.point.snap.tip", {&element, [&element] { Snap(element); }});
}

void PointTab::AddGroup(Node& page) {
  TextField& field = CreatorUI::Field(
      CreatorUI::LabelledRow(page, "paths.group", InspectorTab::LabelWidth, "paths.group.tip"), "paths.group.none",
      feature()->block().group, {this, [this](const std::string& typed) {
                                   // Trimmed, so that " A " and "A" are one group, and blanks
                                   // alone mean none.
                                   Change([&](PointBlock& changed) { changed.group = Text::Trim(typed); });
                                 }});
  const std::vector<std::string> groups = QueltPoints::Groups();
  if (groups.empty()) return;
  Box& row = CreatorUI::Grid(page, "Groups", {108, 30}, 6);
  for (const std::string& group : groups) {
    // The name is captured by copy: the list it comes from is gone once this method returns, but
    // the button can be pressed much later.
    QueltButton& button = CreatorUI::Button(row, "", ButtonVariant::Ghost, "",
                                            {&field,
                                             [this, &field, group] {
                                               field.SetQuietly(group);
                                               Change([&](PointBlock& changed) { changed.group = group; });
                                             }},
                                            ControlSize::Small);
    button.label->SetText(group);
    // People type these names freely, so tags stay plain text and long names are cut short.
    button.label->SetTags(false).SetOverflow(Overflow::Ellipsis);
  }
}

void PointTab::AddUses(Node& page) {
  Factory::Divider(page);
  CreatorUI::Overline(page, "paths.point.alsoUsedAs");
  // Takes the flag as a pointer to member, so one helper both reads it for the switch and writes
  // it in Change. The hint's key is the label's key plus ".hint".
  const auto turn = [&](const char* key, bool PointBlock::* flag) {
    CreatorUI::SwitchRow(page, key, std::string(key) + ".hint", feature()->block().*flag,
                         {this, [this, flag](bool on) { Change([&](PointBlock& changed) { changed.*flag = on; }); }});
  };
  turn("paths.point.teleport", &PointBlock::teleport);
  turn("paths.point.shown", &PointBlock::shown);
  PathTab::AddMotion(page, "paths.point.motion", feature()->block().pose,
                     {this, [this](const std::optional<std::string>& motion) {
                        Change([&](PointBlock& changed) { changed.pose = motion; });
                      }});
  Factory::Divider(page);
  usedBy_ = CreatorUI::Words(page, "", TextRole::Caption, ColorRole::TextMuted);
  // Makes the next Tick read the uses immediately; otherwise the new label could stay empty for up
  // to half a second.
  readsUsesAt_ = 0;
}

void PointTab::Tick(RuntimeMadeObject&) {
  if (!feature() || !facing_ || !usedBy_) return;
  const float yaw = feature()->Yaw();
  facing_->SetText(QueltLoc::Get("paths.facing.value", {Numbers::RoundToInt(PositiveDegrees(yaw))}));
  // The facing above is refreshed on each call, the uses at most twice a second: after a read at
  // 10.0 the next comes no sooner than 10.5.
  if (Clock::RealTime() < readsUsesAt_) return;
  readsUsesAt_ = Clock::RealTime() + 0.5;
  const std::vector<std::string> uses = QueltPaths::UsedBy(*feature());
  usedBy_->SetText(uses.empty() ? QueltLoc::Get("paths.usedBy.nothing")
                                : QueltLoc::Get("paths.usedBy", {Text::Join(uses, ", ")}));
}

}  // namespace Quelt::Creator
