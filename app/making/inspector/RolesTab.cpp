#include "app/making/inspector/RolesTab.h"

#include "app/interface/panels/ChipLines.h"
#include "app/making/inspector/QueltObjectParts.h"
#include "app/making/panels/QueltInspectorTabs.h"
#include "app/making/panels/QueltObjectRoles.h"
#include "engine/interface/controls/TextField.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using Registry = QueltObjectRoles;

namespace {

void OnOneLine(Label& label) {
  label.SetWrap(false).SetOverflow(Overflow::Ellipsis);
  Factory::Size(label, 10, -1, 1).SetMinWidth(0);
}

}  // namespace

void RolesTab::Plate(Node& parent, std::string_view icon, float size, float iconSize) {
  Image& plate = Factory::Panel(parent, "Plate", ColorRole::Surface, size * 0.28f);
  plate.pointerTarget = false;
  Factory::Size(plate, size, size, 0, 0);
  Image& picture = CreatorUI::Icon(plate, icon.empty() ? "add" : icon, iconSize);
  CreatorUI::Loose(picture);
  picture.box().SetAnchors({0.5f, 0.5f}).SetAnchoredPosition({});
}

bool RolesTab::Applies(const RuntimeMadeObject& object) const {
  return std::ranges::any_of(Registry::All(), [&](const ObjectRole* role) {
    return Registry::Has(*role, object) || Registry::Can(*role, object);
  });
}

std::string RolesTab::Said(const RuntimeMadeObject& object) const { return Registry::Said(object); }

void RolesTab::Build(Node& page, RuntimeMadeObject& object) {
  if (!(object_ == &object)) {
    typed_.clear();
    category_.clear();
  }
  object_ = object;
  offers_.clear();
  filters_.clear();

  const std::vector<const ObjectRole*> held = Registry::Held(object), open = Registry::Open(object);
  if (!held.empty()) {
    CreatorUI::Overline(page, "parts.on");
    Box& list = CreatorUI::Column(page, "OnThisObject", 6);
    for (const ObjectRole* role : held) AddHeld(list, *role);
    Factory::Divider(page);
  }
  CreatorUI::Overline(page, held.empty() ? "parts.add" : "parts.addMore");
  if (open.empty()) return (void)CreatorUI::Hint(page, "parts.allAdded");

  TextField& search = CreatorUI::SearchBox(page, {this, [this](const std::string& typed) {
                                                    typed_ = typed;
                                                    Filter();
                                                  }});
  search.SetQuietly(typed_);
  CreatorUI::OfferSearch(search, open.size());
  if (CreatorUI::IsLong(open.size()))
    AddFilters(page, open);
  else
    category_.clear();
  Box& list = CreatorUI::Column(page, "Addable", 8);
  for (const ObjectRole* role : open) AddOpen(list, *role);
  nothing_ = CreatorUI::Hint(page, "parts.none").node();
  Filter();
}

void RolesTab::AddHeld(Node& list, const ObjectRole& role) {
  Box& card = CreatorUI::Card(list, "Has_" + role.id, ColorRole::SurfaceSunken, 12, 8);
  Box& row = CreatorUI::Row(card, "Row", 10);
  Plate(row, role.icon, 32, 18);
  OnOneLine(CreatorUI::Words(row, Registry::ChipOf(role, *object_), TextRole::BodyStrong));
  CreatorUI::Button(row, "parts.open", ButtonVariant::Secondary, "",
                    Action<>([tab = role.tabId] { QueltInspectorTabs::Open(tab); }), ControlSize::Small,
                    "parts.open.tip");
  CreatorUI::IconButton(
      row, "Remove", "delete", "parts.remove.tip",
      Action<>(this, [this, id = role.id] { QueltObjectParts::Remove(id, {object_}, false).Forget(); }),
      ControlSize::Small, ButtonVariant::Ghost);
}

void RolesTab::AddOpen(Node& list, const ObjectRole& role) {
  Box& card = CreatorUI::Card(list, "Role_" + role.id, ColorRole::SurfaceSunken, 12, 10);
  Box& head = CreatorUI::Row(card, "Head", 10);
  Plate(head, role.icon, 36, 20);
  Box& words = CreatorUI::Column(head, "Words", 2);
  Factory::Size(words, 10, -1, 1);  // the button beside them keeps its place
  const std::string title = Registry::TitleOf(role, *object_), line = Registry::LineOf(role, *object_);
  CreatorUI::Words(words, title, TextRole::BodyStrong).SetWrap(true);
  CreatorUI::Words(words, line, TextRole::Caption, ColorRole::TextSecondary).SetWrap(true);
  auto make = [this, id = role.id] {
    const ObjectRole* still = Registry::Find(id);
    if (still && object_) Registry::Make(*still, *object_);
  };
  const std::string tip = role.titleKey + ".tip";
  CreatorUI::Button(head, "parts.add.button", ButtonVariant::Secondary, "add", {this, make}, ControlSize::Small,
                    !role.titleFor && QueltLoc::Exists(tip) ? tip : "");
  if (role.more) {
    role.more(card, *object_, ObjectRole::Done([tab = role.tabId](bool done) {
                if (done) QueltInspectorTabs::OpenSoon(tab);
              }));
  }
  std::string found = title + " " + line + " " + QueltLoc::Get("parts.filter." + role.category);
  if (!role.keywordsKey.empty()) found += " " + QueltLoc::Get(role.keywordsKey);
  offers_.push_back({title, std::move(found), role.category, card.node()});
}

void RolesTab::AddFilters(Node& page, const std::vector<const ObjectRole*>& open) {
  std::vector<std::string> present{""};
  for (std::string_view category : Registry::Categories) {
    if (std::ranges::any_of(open, [&](const ObjectRole* role) { return role->category == category; }))
      present.emplace_back(category);
  }
  if (std::ranges::find(present, category_) == present.end()) category_.clear();
  constexpr float Room = 340;
  ChipLines chips(CreatorUI::Column(page, "Filters", 6), Room, ChipLines::Use::Filtering);
  for (const std::string& category : present) {
    const std::string name = category.empty() ? "all" : category;
    const Action<> pick(this, [this, category] {
      category_ = category;
      Filter();
    });
    QueltButton& chip = chips.Add(name, QueltLoc::Get("parts.filter." + name), false, pick);
    chip.node().name = "Filter_" + name;
    filters_.emplace_back(category, chip);
  }
}

// Shows the roles that fit the typed word. Those with the word in their name come before those that only mention it.
void RolesTab::Filter() {
  bool any = false;
  int first = 0, last = static_cast<int>(offers_.size());
  for (const Offer& offer : offers_) {
    if (!offer.card) continue;
    const bool shown = (category_.empty() || offer.category == category_) && CreatorUI::Finds(offer.words, typed_);
    offer.card->SetActive(shown);
    offer.card->SetIndex(shown && !typed_.empty() && CreatorUI::Finds(offer.title, typed_) ? first++ : last);
    any |= shown;
  }
  for (const auto& [category, chip] : filters_) {
    if (chip) chip->SetSelected(category == category_);
  }
  if (nothing_) nothing_->SetActive(!any);
}

}  // namespace Quelt::Creator
