#include "app/activity/items/ItemStudio.h"

#include "app/activity/clues/ClueEditor.h"
#include "app/activity/items/ItemMaking.h"
#include "app/activity/items/ItemTurntable.h"
#include "app/activity/items/ItemValueField.h"
#include "app/activity/items/ItemVisuals.h"
#include "app/activity/items/QueltItem.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/making/documents/QueltLibrary.h"
#include "app/making/panels/CreatorEdit.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "base/Text.h"
#include "engine/interface/controls/TextField.h"
#include "engine/scene/Waits.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using UI::QueltPopup, UI::QueltToasts, UI::ToastKind;

namespace {
PerRun<Own<ItemStudio>> open;
constexpr float LabelWidth = 200;
}  // namespace

void ItemStudio::Open(const ItemDef& def) {
  if (!*open) open = Make<ItemStudio>();
  (*open)->Begin(def);
}

void ItemStudio::Begin(const ItemDef& def) {
  if (dirty_) Save().Forget();
  def_ = def;
  before_.clear();
  after_.clear();
  language_ = QueltLoc::Language();
  if (!studio_) {
    studio_ = Studio::Make("QueltItemStudio", {.backKey = "items.library.title", .list = false, .detailsWidth = 440});
    studio_->Closing.Listen(this, &ItemStudio::Close);
    studio_->Let(Studio::Undo, {this, [this] { Undo(before_, after_); }}, [this] { return !before_.empty(); });
    studio_->Let(Studio::Redo, {this, [this] { Undo(after_, before_); }}, [this] { return !after_.empty(); });
    studio_->SetMore([this]() -> std::vector<QueltContextMenu::Item> {
      return {QueltContextMenu::Item::Keyed("common.delete", "delete", {this, [this] { Delete().Forget(); }}, true)};
    });
    QueltItems::Library().SavingChanged.Listen(this, &ItemStudio::HearSaving);
  }
  Fill();
  AddLook();
  HearSaving(def_.id);
  studio_->Show(true);
}

void ItemStudio::Close() {
  if (dirty_) Save().Forget();
  studio_->Show(false);
  if (QueltLibrary::IsOpen()) QueltLibrary::Refresh();
}

// ---- changes

template <class F>
void ItemStudio::Change(F change, bool redraw) {
  constexpr size_t MostSteps = 50;
  before_.push_back(def_);
  if (before_.size() > MostSteps) before_.erase(before_.begin());
  after_.clear();
  change(def_);
  dirty_ = true;
  ++changes_;
  studio_->SetSaved(Studio::Saving);
  SaveSoon().Forget();
  if (redraw) Fill();
}

void ItemStudio::Undo(std::vector<ItemDef>& from, std::vector<ItemDef>& to) {
  if (from.empty()) return;
  const int version = def_.version;
  to.push_back(std::exchange(def_, from.back()));
  from.pop_back();
  def_.version = version;
  dirty_ = true;
  ++changes_;
  SaveSoon().Forget();
  Fill();
}

Task<> ItemStudio::SaveSoon() {
  const int change = changes_;
  co_await RealSeconds(SaveAfter);
  if (change == changes_ && dirty_) co_await Save();
}

Task<> ItemStudio::Save() {
  dirty_ = false;
  const std::string id = def_.id;
  const QueltItems::Store::Saved saved = co_await QueltItems::Library().Save(def_);
  if (!saved.reply.ok) {
    QueltToasts::ShowKey("items.saveFailed", ToastKind::Error);
    studio_->SetSaved(Studio::NotSaved, {this, [this] { Save().Forget(); }});
  }
  if (saved.document && def_.id == id) {
    def_.id = saved.document->id;  // another one, where somebody else had changed it too
    def_.version = saved.document->version;
  }
}

void ItemStudio::HearSaving(const std::string& id) {
  if (id != def_.id) return;
  using State = QueltItems::Store::State;
  const State state = QueltItems::Library().SavingOf(id);
  studio_->SetSaved(state == State::Done ? Studio::Saved : state == State::Waiting ? Studio::KeptHere : Studio::Saving);
}

Task<> ItemStudio::Delete() {
  const UI::Answer answer = co_await QueltPopup::Ask({.title = QueltLoc::Get("items.delete.title"),
                                                      .message = QueltLoc::Get("items.delete.body", {def_.Name()}),
                                                      .confirm = QueltLoc::Get("common.delete"),
                                                      .cancel = QueltLoc::Get("common.cancel"),
                                                      .destructive = true});
  if (answer != UI::Answer::Yes) co_return;
  dirty_ = false;
  ++changes_;
  const QueltCreatorApi::Reply reply = co_await QueltItems::Library().Delete(def_.id);
  if (reply.ok) {
    QueltToasts::ShowKey("items.deleted");
    Close();
  } else {
    QueltToasts::ShowKey(reply.status == 409 ? "items.delete.inUse" : "items.delete.failed", ToastKind::Error);
  }
}

// ---- the page

void ItemStudio::Fill() { CreatorUI::Refill(studio_->stage(), {this, &ItemStudio::Build}); }

void ItemStudio::Build() {
  studio_->SetName(def_.Name(), {this, [this](const std::string& name) {
                                   Change([&](ItemDef& def) { def.name.Set(language_, Text::Cut(name, LongestName)); });
                                 }});
  std::vector<Studio::Language> languages;
  for (const auto& language : QueltLoc::Available) {
    const std::string code(language.code);
    languages.push_back({code, def_.name.In(code).empty()});
  }
  studio_->SetLanguages(languages, language_, {this, [this](const std::string& code) {
                                                 language_ = code;
                                                 Fill();
                                               }});
  Box& page = studio_->Page(720);
  AddAbout(page);
  AddProperties(page);
  AddGetting(page);
  AddClue(page);
}

void ItemStudio::AddAbout(Node& page) {
  CreatorUI::Overline(page, "items.editor.about");
  CreatorUI::Label(page, "items.name", TextRole::BodySmall, ColorRole::TextSecondary);
  CreatorUI::Field(page, "items.name.placeholder", def_.name.In(language_),
                   {this, [this](const std::string& typed) {
                      Change([&](ItemDef& def) { def.name.Set(language_, Text::Cut(Text::Trim(typed), LongestName)); });
                    }});
  CreatorUI::Label(page, "items.description", TextRole::BodySmall, ColorRole::TextSecondary);
  CreatorUI::Area(
      page, "items.description.placeholder", def_.description.In(language_),
      {this,
       [this](const std::string& typed) {
         Change([&](ItemDef& def) { def.description.Set(language_, Text::Cut(Text::Trim(typed), LongestAbout)); },
                false);
       }},
      88);
  AddTags(page);
}

void ItemStudio::AddTags(Node& page) {
  CreatorUI::Label(page, "items.tags", TextRole::BodySmall, ColorRole::TextSecondary);
  Box& row = CreatorUI::Row(page, "Tags", 6, 38);
  for (size_t i = 0; i < def_.tags.size(); ++i) {
    QueltButton& tag = CreatorUI::Button(
        row, "", ButtonVariant::Secondary, "",
        {this,
         [this, i] { Change([&](ItemDef& def) { def.tags.erase(def.tags.begin() + static_cast<ptrdiff_t>(i)); }); }},
        ControlSize::Small, "items.tags.remove.tip");
    tag.label->SetText(def_.tags[i] + "  ×");
  }
  if (def_.tags.size() >= MostTags) return;
  CreatorUI::Field(row, "items.tags.add", "",
                   {this,
                    [this](const std::string& typed) {
                      const std::string tag = Text::Trim(typed);
                      if (tag.empty() || Text::Length(tag) > LongestTag || def_.HasTag(tag)) return;
                      Change([&](ItemDef& def) { def.tags.push_back(tag); });
                    }},
                   180);
}

void ItemStudio::AddProperties(Node& page) {
  Factory::Divider(page);
  CreatorUI::Overline(page, "items.editor.properties");
  if (def_.properties.empty()) CreatorUI::Hint(page, "items.properties.none");
  for (size_t i = 0; i < def_.properties.size(); ++i) AddProperty(page, i);
  CreatorUI::Button(page, "items.properties.add", ButtonVariant::Secondary, "add",
                    {this,
                     [this] {
                       Change([&](ItemDef& def) {
                         const std::string name = QueltLoc::GetIn(language_, "items.properties.newName");
                         ItemProperty property{.key = def.FreeKey(name), .value = 0};
                         property.name.Set(language_, name);
                         def.properties.push_back(std::move(property));
                       });
                     }},
                    ControlSize::Small, "items.properties.add.tip")
      .SetInteractable(def_.properties.size() < MostProperties);
}

void ItemStudio::AddProperty(Node& page, size_t index) {
  constexpr size_t LongestProperty = 30, LongestUnit = 8;
  const ItemProperty& property = def_.properties[index];
  Box& row = CreatorUI::Row(page, "Property_" + property.key, 8, 40);
  const std::string own = property.name.In(language_);
  CreatorUI::Field(row, "items.properties.name", own.empty() ? property.name.Get() : own,
                   {this,
                    [this, index](const std::string& typed) {
                      const std::string name = Text::Cut(Text::Trim(typed), LongestProperty);
                      if (!name.empty())
                        Change([&](ItemDef& def) { def.properties[index].name.Set(language_, name); }, false);
                    }},
                   200);
  std::vector<std::string> kinds;
  for (const char* kind : ItemProperty::Kinds)
    kinds.push_back(QueltLoc::Get(std::string("items.properties.kind.") + kind));
  const auto known = std::ranges::find(ItemProperty::Kinds, property.kind);
  const int chosen = known == ItemProperty::Kinds.end() ? 0 : static_cast<int>(known - ItemProperty::Kinds.begin());
  CreatorUI::Dropdown(
      row, kinds, chosen,
      {this,
       [this, index](int kind) {
         Change([&](ItemDef& def) {
           ItemProperty& changed = def.properties[index];
           changed.kind = ItemProperty::Kinds[static_cast<size_t>(kind)];
           changed.value = changed.IsNumber() ? Json(0) : changed.kind == ItemProperty::YesNo ? Json(false) : Json("");
         });
       }},
      150);
  ItemValueField::Add(row, property, property.value,
                      {this, [this, index](const Json& value) {
                         Change([&](ItemDef& def) { def.properties[index].value = value; }, false);
                       }});
  if (property.kind == ItemProperty::Number) {
    CreatorUI::Field(
        row, "items.properties.unit", property.unit,
        {this,
         [this, index](const std::string& typed) {
           Change([&](ItemDef& def) { def.properties[index].unit = Text::Cut(Text::Trim(typed), LongestUnit); }, false);
         }},
        80);
  }
  CreatorUI::IconButton(
      row, "Remove", "delete", "items.properties.remove.tip",
      {this,
       [this, index] {
         Change([&](ItemDef& def) { def.properties.erase(def.properties.begin() + static_cast<ptrdiff_t>(index)); });
       }},
      ControlSize::Small);
}

// Something that goes neither into the hand nor into the bag could never be taken.
void ItemStudio::AddGetting(Node& page) {
  Factory::Divider(page);
  CreatorUI::Overline(page, "items.editor.getting");
  const auto turn = [&](const char* key, bool on, auto set) {
    CreatorUI::SwitchRow(page, key, std::string(key) + ".hint", on,
                         {this, [this, set](bool now) { Change([&](ItemDef& def) { set(def, now); }); }});
  };
  turn("items.carry.hand", def_.carry.hand, [](ItemDef& def, bool on) {
    def.carry.hand = on;
    def.carry.bag = def.carry.bag || !on;
  });
  turn("items.carry.bag", def_.carry.bag, [](ItemDef& def, bool on) {
    def.carry.bag = on;
    def.carry.hand = def.carry.hand || !on;
  });
  turn("items.carry.touch", def_.carry.touch, [](ItemDef& def, bool on) {
    def.carry.touch = on;
    def.carry.bag = def.carry.bag || on;
  });
  CreatorUI::Dropdown(CreatorUI::LabelledRow(page, "items.hands", LabelWidth, "items.hands.tip"),
                      {QueltLoc::Get("items.hands.one"), QueltLoc::Get("items.hands.two")}, def_.hands == 2,
                      {this, [this](int chosen) { Change([&](ItemDef& def) { def.hands = chosen + 1; }, false); }});
  CreatorUI::Field(CreatorUI::LabelledRow(page, "items.stack", LabelWidth, "items.stack.tip"), "",
                   std::to_string(def_.stack),
                   {this,
                    [this](const std::string& typed) {
                      float number = 0;
                      if (!UI::QueltNumbers::TryParse(typed, number)) return;
                      Change([&](ItemDef& def) { def.stack = std::clamp(Numbers::RoundToInt(number), 1, 99); }, false);
                    }},
                   90, true, 36);
  turn("items.lookCloser", def_.lookCloser, [](ItemDef& def, bool on) { def.lookCloser = on; });
}

void ItemStudio::AddClue(Node& page) {
  Factory::Divider(page);
  ClueEditor::Build(
      page,
      {.now = def_.clue,
       .save = {this,
                [this](const std::optional<ClueDef>& clue) { Change([&](ItemDef& def) { def.clue = clue; }, false); }},
       .redraw = {this, &ItemStudio::Fill},
       .words = def_.Name(),
       .hasPicture = true,
       .hintKey = "items.clue.hint"});
  if (!def_.clue) return;
  const bool looks = def_.clueWhen == ItemDef::ClueOnLook;
  CreatorUI::Dropdown(
      CreatorUI::LabelledRow(page, "items.clue.when", LabelWidth, "items.clue.when.tip"),
      {QueltLoc::Get("items.clue.when.take"), QueltLoc::Get("items.clue.when.look")}, looks,
      {this, [this](int chosen) {
         Change([&](ItemDef& def) { def.clueWhen = chosen ? ItemDef::ClueOnLook : ItemDef::ClueOnTake; });
       }});
  if (looks && !def_.lookCloser) CreatorUI::Hint(page, "items.clue.needsLook");
}

// ---- the thing itself

void ItemStudio::AddLook() {
  Box& details = studio_->details();
  CreatorUI::Clear(details);
  Box& stage = CreatorUI::Card(details, "Stage", ColorRole::SurfaceSunken, 16, 0, 0);
  Factory::Size(stage, 380, 380);
  Box& turntable = Factory::Rect(stage, "Turntable");
  Factory::Size(turntable, 380, 380);
  ItemTurntable::Make(turntable, def_.id, 760);
  CreatorUI::Label(details, "items.editor.turn", TextRole::Caption, ColorRole::TextMuted)
      .SetAlign(AlignX::Center, AlignY::Middle);
  const bool placed = ItemVisuals::SourceOf(def_.id), inRoom = QueltCreatorNet::Online();
  const bool may = inRoom && def_.model.IsSet() && CreatorEdit::Editing();
  QueltButton& picture =
      CreatorUI::Button(details, "items.editor.picture", ButtonVariant::Secondary, "photo_camera",
                        {this, [this] { TakePicture().Forget(); }}, ControlSize::Medium, "items.editor.picture.tip");
  picture.SetInteractable(placed);
  Factory::FillWidth(picture);
  QueltButton& place =
      CreatorUI::Button(details, "items.editor.place", ButtonVariant::Primary, "add",
                        {this, [this] { Place().Forget(); }}, ControlSize::Medium, "items.editor.place.tip");
  place.SetInteractable(may);
  Factory::FillWidth(place);
  if (!may) CreatorUI::Hint(details, inRoom ? "items.editor.place.editMode" : "items.editor.place.inRoom");
}

Task<> ItemStudio::TakePicture() {
  const QueltItem* source = ItemVisuals::SourceOf(def_.id);
  std::string png = source ? ItemVisuals::Shoot(source->node(), 256) : "";
  if (png.empty()) co_return;
  const std::string id = def_.id;
  const ItemDef with = co_await ItemMaking::StorePicture(def_, std::move(png));
  if (with.icon == def_.icon || def_.id != id) co_return;
  Change([&](ItemDef& def) {
    def.icon = with.icon;
    def.iconId = with.iconId;
  });
  QueltToasts::ShowKey("items.editor.pictureTaken", ToastKind::Success);
}

Task<> ItemStudio::Place() {
  if (dirty_) Save().Forget();
  if (!co_await ItemMaking::Place(def_)) co_return;
  studio_->Show(false);
  QueltLibrary::Close();
}

}  // namespace Quelt::Creator
