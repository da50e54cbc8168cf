/*
 * Shows one card that says how a thing behaves, and below it a card for each offered part that the
 * thing has or could get. In every late frame the state is boiled down to a short string, and the
 * cards are built anew only when that string differs from the last. A button changes no card
 * itself: it opens a tab or makes the part, and the string brings the change to the page.
 */
#include "app/making/inspector/PhysicsSummary.h"

#include "app/making/inspector/RolesTab.h"
#include "app/making/panels/QueltInspectorTabs.h"
#include "app/making/panels/QueltObjectRoles.h"

namespace Quelt::Creator {

using Registry = QueltObjectRoles;

namespace {

constexpr std::string_view Offered[]{"body", "pickup"};

struct Behaviour {
  std::string key;
  std::string_view icon;
};
// The first match wins. A trigger that also uses gravity is told as "through", and the kinematic
// flag counts only while gravity is off.
Behaviour Of(const Editing::EditPhysicsBlock& state) {
  if (state.IsTrigger) return {"parts.physics.through", "visibility_off"};
  if (state.UsesGravity) return {"parts.physics.falls", "arrow_downward"};
  if (state.IsKinematic) return {"parts.physics.still", "foundation"};
  return {"parts.physics.floats", "air"};
}

Box& Card(Node& parent, std::string name, float pad) {
  Box& card = CreatorUI::Card(parent, std::move(name), ColorRole::SurfaceSunken, 12, pad);
  return CreatorUI::Row(card, "Row", 10);
}

void Words(Node& row, std::string_view title, std::string_view lineKey, ColorRole colour) {
  Box& words = CreatorUI::Column(row, "Words", 2);
  UI::QueltUIFactory::Size(words, 10, -1, 1).SetMinWidth(0);  // the button beside them keeps its place
  CreatorUI::Words(words, title, TextRole::BodyStrong).SetWrap(true);
  CreatorUI::Label(words, lineKey, TextRole::Caption, colour).SetWrap(true);
}

}  // namespace

PhysicsSummary& PhysicsSummary::Add(Node& page, RuntimeMadeObject& object) {
  auto& summary = CreatorUI::Column(page, "PhysicsHub", 8).node().Add<PhysicsSummary>();
  summary.target_ = Ref<QueltEditTarget>(object.node().Get<QueltEditTarget>());
  // Fills the cards at once instead of a frame later. The target must be set before, as nothing is
  // built without one.
  summary.OnLateFrame();
  return summary;
}

void PhysicsSummary::OnLateFrame() {
  if (!target_) return;
  std::string said = Said();
  if (said == said_) return;
  said_ = std::move(said);
  Build();
}

// Language, behaviour and one letter for each offered part: H has it, C can get it, - neither.
// With language "en", a falling thing that has a body and could get a pickup gives
// "enparts.physics.fallsHC". Once the pickup is made the end turns to HH, and the cards are
// rebuilt.
std::string PhysicsSummary::Said() const {
  std::string said = QueltLoc::Language() + Of(target_->State().Physics).key;
  for (std::string_view id : Offered) {
    const ObjectRole* role = Registry::Find(id);
    said += !role                                      ? '-'
            : Registry::Has(*role, target_->element()) ? 'H'
            : Registry::Can(*role, target_->element()) ? 'C'
                                                       : '-';
  }
  return said;
}

void PhysicsSummary::Build() {
  CreatorUI::Clear(node());
  const Behaviour behaviour = Of(target_->State().Physics);
  Box& row = Card(node(), "Behaviour", 10);
  RolesTab::Plate(row, behaviour.icon, 36, 20);
  Words(row, QueltLoc::Get(behaviour.key), behaviour.key + ".line", ColorRole::TextSecondary);
  AddParts();
}

void PhysicsSummary::AddParts() {
  bool first = true;
  for (std::string_view id : Offered) {
    const ObjectRole* role = Registry::Find(id);
    RuntimeMadeObject& object = target_->element();
    const bool has = role && Registry::Has(*role, object);
    // A part the thing already has is listed even if it could not be added now.
    if (!role || (!has && !Registry::Can(*role, object))) continue;
    // The heading comes with the first card, so there is none when no part is listed.
    if (std::exchange(first, false)) CreatorUI::Overline(node(), "parts.physics.components");
    Box& row = Card(node(), "Part_" + role->id, 8);
    RolesTab::Plate(row, role->icon, 32, 18);
    Words(row, Registry::TitleOf(*role, object), has ? "parts.physics.added" : role->lineKey, ColorRole::TextMuted);
    // Keeps the id and looks the role up again when pressed, so a role that is gone by then does
    // nothing.
    auto press = [id = role->id, &object, has] {
      const ObjectRole* still = Registry::Find(id);
      if (still && has) QueltInspectorTabs::Open(still->tabId);
      if (still && !has) Registry::Make(*still, object);
    };
    CreatorUI::Button(row, has ? "parts.open" : "parts.add.button", ButtonVariant::Secondary, has ? "" : "add",
                      {&object, press}, ControlSize::Small, has ? "parts.open.tip" : "");
  }
}

}  // namespace Quelt::Creator
