/*
 * Adds items to the inspector: the role that turns a thing into an item, and the tab in which a
 * placed item is set up. The role either makes a new kind from the thing or marks it with a kind
 * that exists. The tab reads the item block of the thing and the definition of its kind, and its
 * controls write to the block through Change. The definition can be missing while it is still
 * being read, so rows that need it check for it. Settings of the kind itself are left to the
 * studio, which the edit button opens.
 */
#include "app/activity/items/ItemTab.h"

#include "app/activity/items/ItemFrame.h"
#include "app/activity/items/ItemMaking.h"
#include "app/activity/items/ItemValueField.h"
#include "app/activity/items/ItemsSection.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/panels/CreatorLists.h"
#include "app/making/panels/FormRows.h"
#include "app/making/panels/QueltObjectRoles.h"
#include "base/Numbers.h"
#include "base/Text.h"
#include "engine/interface/controls/DropDown.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using UI::QueltToasts, UI::ToastKind;

namespace {

std::vector<std::string> Texts(std::initializer_list<std::string_view> keys) {
  std::vector<std::string> texts;
  for (const std::string_view key : keys) texts.push_back(QueltLoc::Get(key));
  return texts;
}

Task<> MakeNew(Ref<RuntimeMadeObject> object, ObjectRole::Done done) {
  // The thing can be removed during the wait, so it is checked again before it is marked. `done`
  // is called in either case, with false if there is no kind or no thing any more; MakeType has
  // already shown its own error.
  const QueltItems::Typed def = co_await ItemMaking::MakeType(object->myName, object);
  if (def && object) ItemMaking::MakeItem(*object, def->id);
  done(def && object);
}

std::vector<CreatorLists::Option> TypesHere() {
  std::vector<CreatorLists::Option> all;
  for (const ItemDef& one : QueltItems::Here()) all.push_back({one.id, one.Name()});
  return all;
}

void AddMine(Node& card, RuntimeMadeObject& object, const ObjectRole::Done& done) {
  CreatorUI::Label(card, "items.tab.use", TextRole::Caption, ColorRole::TextSecondary);
  Box& row = CreatorUI::Row(card, "Use", 8, 36);
  // Needs at least one kind, as front() of an empty list is undefined; OfferMine checks this
  // before each call. The choice is shared by the list and the button, and outlives this function
  // with them: picking an entry changes nothing on the thing until the button is pressed.
  const auto chosen = std::make_shared<std::string>(TypesHere().front().id);
  Factory::FillWidth(CreatorLists::Dropdown(
      row, &TypesHere, *chosen, Action<const std::string&>([chosen](const std::string& id) { *chosen = id; })));
  CreatorUI::Button(row, "items.tab.useThis", ButtonVariant::Secondary, "check",
                    {&object,
                     [&object, chosen, done] {
                       ItemMaking::MakeItem(object, *chosen);
                       done(true);
                     }},
                    ControlSize::Small, "items.tab.useThis.tip");
}

// The first look at a thing has the types read: they are offered once they have come.
void OfferMine(Node& card, RuntimeMadeObject& object, const ObjectRole::Done& done) {
  if (!TypesHere().empty()) return AddMine(card, object, done);
  // The listener is tied to the card, while the thing is held by a Ref, as it may go before the
  // kinds arrive. MineChanged can come more than once: the row named "Use" shows that the offer
  // has been made, and keeps a second one from being added.
  QueltItems::Library().MineChanged.Listen(Action<>(&card, [&card, thing = Ref<RuntimeMadeObject>(object), done] {
    if (thing && !card.Child("Use") && !TypesHere().empty()) AddMine(card, *thing, done);
  }));
}

}  // namespace

void ItemTab::Register() {
  QueltInspectorTabs::Register<ItemTab>();
  // The role and the tab share QueltItem::Kind as their id, which leads from one to the other.
  // `can` uses the same test as ItemMaking::Models, so both offer the same sort of things.
  QueltObjectRoles::Register(
      {.id = QueltItem::Kind,
       .icon = "inventory_2",
       .titleKey = "roles.item",
       .lineKey = "roles.item.line",
       .tabId = QueltItem::Kind,
       .order = 20,
       .category = "game",
       .keywordsKey = "roles.item.words",
       .can = &ItemMaking::CanBeItem,
       .make = [](RuntimeMadeObject& object, ObjectRole::Done done) { MakeNew(object, std::move(done)).Forget(); },
       .more = &OfferMine});
}

std::string ItemTab::Said(const RuntimeMadeObject& object) const {
  const auto* item = object.node().Get<QueltItem>();
  const auto def = item ? item->Def() : nullptr;
  // With a second type, there is one to change to.
  return FeatureTab::Said(object) + (def ? def->id + std::to_string(def->version) : "") +
         (TypesHere().size() < 2 ? "" : "|types");
}

template <class F>
void ItemTab::Change(F change) {
  // Others of its rows may follow from it: the page is built anew.
  if (feature()) QueltRecords::Change(*feature(), change);
}

void ItemTab::Show(Node& page, QueltItem&) {
  AddType(page);
  AddSupply(page);
  AddTaking(page);
  AddValues(page);
  Factory::FillWidth(CreatorUI::Button(page, "items.tab.stop", ButtonVariant::Ghost, "delete",
                                       {this,
                                        [this] {
                                          if (!feature()) return;
                                          feature()->Remove();
                                          QueltToasts::ShowKey("items.tab.stopped");
                                        }},
                                       ControlSize::Small, "items.tab.stop.tip"));
}

void ItemTab::AddType(Node& page) {
  // Null while the kind isn't there yet: the row then shows the reading text, and the edit button
  // can't be pressed.
  const auto def = feature()->Def();
  Box& card = CreatorUI::Card(page, "Type", ColorRole::SurfaceSunken, 12, 10, 0);
  Box& row = CreatorUI::Row(card, "Row", 10, 48);
  Box& picture = CreatorUI::Card(row, "Picture", ColorRole::Surface, 10, 0, 0);
  Factory::Size(picture, 48, 48, 0, 0);
  ItemFrame::Fill(picture, def, 32);
  Box& words = CreatorUI::Column(row, "Words", 2);
  Factory::FillWidth(words);
  CreatorUI::Words(words, def ? def->Name() : QueltLoc::Get("items.tab.reading"), TextRole::BodyStrong)
      .SetWrap(false)
      .SetOverflow(Overflow::Ellipsis);
  CreatorUI::Label(words, "items.tab.type", TextRole::Caption, ColorRole::TextSecondary);
  CreatorUI::Button(row, "items.tab.edit", ButtonVariant::Secondary, "edit",
                    Action<>([id = feature()->block().type] { ItemsSection::OpenAny(id); }), ControlSize::Small,
                    "items.tab.edit.tip")
      .SetInteractable(def != nullptr);

  if (TypesHere().size() < 2) return;
  Box& change = CreatorUI::LabelledRow(page, "items.tab.change", InspectorTab::LabelWidth, "items.tab.change.tip");
  Factory::FillWidth(
      CreatorLists::Dropdown(change, &TypesHere, feature()->block().type, {this, [this](const std::string& id) {
                                                                             Change([&](ItemBlock& block) {
                                                                               // The overrides belong to the properties of the old
                                                                               // kind, so they go when the kind really changes.
                                                                               // This has to be compared before the new id is
                                                                               // written; picking the same kind again keeps them.
                                                                               if (block.type != id)
                                                                                 block.overrides = Json::object();
                                                                               block.type = id;
                                                                             });
                                                                           }}));
}

void ItemTab::AddSupply(Node& page) {
  // The order in both arrays must match that of the texts in the rows below, since the position of
  // a choice is all that links the two. They are static so that handlers can use them after this
  // function has returned.
  static const std::array<std::string, 2> modes{ItemBlock::Shared, ItemBlock::Personal};
  static const std::array<std::string, 3> supplies{ItemBlock::One, ItemBlock::Stock, ItemBlock::Endless};
  const ItemBlock& block = feature()->block();
  CreatorUI::Choice(
      page, "Mode", {"items.mode.shared", "items.mode.personal"}, CreatorLists::PlaceIn(modes, block.mode),
      {this,
       [this](int chosen) { Change([&](ItemBlock& changed) { changed.mode = modes[static_cast<size_t>(chosen)]; }); }},
      {}, {"items.mode.shared.tip", "items.mode.personal.tip"});
  CreatorUI::Hint(page, block.IsPersonal() ? "items.mode.personal.hint" : "items.mode.shared.hint");
  const FormRows rows(page, InspectorTab::LabelWidth);
  const auto dropdown = [&](std::string_view key, std::initializer_list<std::string_view> texts, int chosen, auto set) {
    rows.Pick(key, Texts(texts), chosen,
              {this, [this, set](int index) { Change([&](ItemBlock& changed) { set(changed, index); }); }});
  };
  dropdown("items.supply", {"items.supply.one", "items.supply.stock", "items.supply.endless"},
           CreatorLists::PlaceIn(supplies, block.supply),
           [](ItemBlock& changed, int index) { changed.supply = supplies[static_cast<size_t>(index)]; });
  // The count has a meaning for a stock alone. Change rebuilds the page, so the row appears and
  // goes with the choice above it.
  if (block.supply == ItemBlock::Stock)
    rows.Count("items.stock.count", block.stock, 1, 999,
               {this, [this](int count) { Change([&](ItemBlock& changed) { changed.stock = count; }); }});
  dropdown("items.back",
           {"items.back.stays", block.supply == ItemBlock::Endless ? "items.back.vanishes" : "items.back.returns"},
           block.back > 0,
           [](ItemBlock& changed, int index) { changed.back = index ? std::max(changed.back, 10.f) : 0; });
  if (block.back > 0)
    rows.Count(
        "items.back.after", Numbers::RoundToInt(block.back), 1, 3600,
        {this,
         [this](int seconds) { Change([&](ItemBlock& changed) { changed.back = static_cast<float>(seconds); }); }},
        "items.seconds");
  dropdown("items.starts", {"items.starts.visible", "items.starts.hidden"}, block.hidden,
           [](ItemBlock& changed, int index) { changed.hidden = index == 1; });
}

void ItemTab::AddTaking(Node& page) {
  // Six ways in the same order as the six texts below; add or move them in both places together.
  static const std::array<std::string, 6> pickups{ItemBlock::PickupAsItem, ItemBlock::PickupPrompt,
                                                  ItemBlock::PickupClick,  ItemBlock::PickupPromptClick,
                                                  ItemBlock::PickupTouch,  ItemBlock::PickupBoth};
  const ItemBlock& block = feature()->block();
  const auto def = feature()->Def();
  const FormRows rows(page, InspectorTab::LabelWidth);
  rows.Pick(
      "items.take", Texts({"items.take.always", "items.take.asked"}), block.take == ItemBlock::TakeWhenAsked,
      {this, [this](int chosen) {
         Change([&](ItemBlock& changed) { changed.take = chosen ? ItemBlock::TakeWhenAsked : ItemBlock::TakeAlways; });
       }});
  // The first choice follows the kind, so its text tells what that comes to at present: by touch
  // if the kind says so, else by prompt. Without a definition it reads as the prompt.
  const bool touch = def && def->carry.touch;
  rows.Pick("items.pickup",
            Texts({touch ? "items.pickup.asItem.touch" : "items.pickup.asItem.prompt", "items.pickup.prompt",
                   "items.pickup.click", "items.pickup.promptClick", "items.pickup.touch", "items.pickup.both"}),
            CreatorLists::PlaceIn(pickups, block.pickup),
            {this, [this](int chosen) {
               Change([&](ItemBlock& changed) { changed.pickup = pickups[static_cast<size_t>(chosen)]; });
             }});
}

void ItemTab::AddValues(Node& page) {
  const auto def = feature()->Def();
  // No section without properties, nor while the definition is still missing.
  if (!def || def->properties.empty()) return;
  Factory::Divider(page);
  CreatorUI::Overline(page, "items.tab.values");
  CreatorUI::Hint(page, "items.tab.values.hint");
  for (const ItemProperty& property : def->properties) {
    const std::string key = property.key, name = property.name.Get();
    // Tells a value set on this thing from one that comes from the kind: the first has a stronger
    // label and a button to reset it.
    const bool own = ItemUnit::Find(feature()->block().overrides, key);
    Box& row = CreatorUI::Row(page, "Value_" + key, 8, 38);
    Label& label = CreatorUI::Words(row, name.empty() ? key : name, TextRole::BodySmall,
                                    own ? ColorRole::TextPrimary : ColorRole::TextSecondary);
    label.SetWrap(false).SetOverflow(Overflow::Ellipsis);
    Factory::Size(label, InspectorTab::LabelWidth, 30);
    // Builds the overrides anew without this key, then adds the value if there is one; without a
    // value the one of the kind counts again. Names are compared regardless of case, so an older
    // spelling doesn't stay beside the new: {"Weight": 3, "color": "red"} with "weight" set to 5
    // becomes {"color": "red", "weight": 5}. Overrides that are no object are replaced by one.
    const auto set = [this, key](std::optional<Json> value) {
      Change([&](ItemBlock& changed) {
        Json kept = Json::object();
        if (changed.overrides.is_object()) {
          for (const auto& [name, one] : changed.overrides.items()) {
            if (!Text::EqualIgnoringCase(name, key)) kept[name] = one;
          }
        }
        if (value) kept[key] = std::move(*value);
        changed.overrides = std::move(kept);
      });
    };
    // Shows the value that counts for this thing, or a null Json if there is none.
    ItemValueField::Add(row, property, feature()->Value(key).value_or(Json()),
                        {this, [set](const Json& value) { set(value); }});
    if (own) {
      CreatorUI::IconButton(row, "Reset", "restart_alt", "items.tab.values.reset.tip",
                            {this, [set] { set(std::nullopt); }}, ControlSize::Small);
    }
  }
}

}  // namespace Quelt::Creator
