/*
 * Runs the window in which one kind of item is edited. Open builds the window and the document,
 * loads the kind, fills the page and adds the look of the thing, in this order, as each step reads
 * what the one before has set. Controls don't alter the kind themselves: they hand a change to Do,
 * which passes it to the document and, unless told otherwise, draws the page again from the new
 * state. Texts are read and written in language_, which the language choice of the page switches.
 * Change is the way in for work that ends later, such as an uploaded picture.
 */
#include "app/activity/items/ItemStudio.h"

#include "app/activity/clues/ClueEditor.h"
#include "app/activity/items/ItemMaking.h"
#include "app/activity/items/ItemTurntable.h"
#include "app/activity/items/ItemValueField.h"
#include "app/activity/items/ItemVisuals.h"
#include "app/activity/items/ItemsSection.h"
#include "app/activity/items/QueltItem.h"
#include "app/interface/focus/EditMode.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/panels/CreatorLists.h"
#include "app/interface/panels/FieldName.h"
#include "app/interface/panels/LitStage.h"
#include "app/making/panels/TranslationHint.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "base/Text.h"
#include "engine/interface/controls/TextField.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using UI::QueltToasts, UI::ToastKind;

namespace {
constexpr float LabelWidth = 200;
}  // namespace

Own<ItemStudio> ItemStudio::Open(ItemDef def) {
  auto studio = Make<ItemStudio>();
  studio->BuildWindow();
  studio->document_->Open(std::move(def));
  studio->Fill();
  studio->AddLook();
  studio->studio_->Show(true);
  return studio;
}

// If the studio has this kind open, the change goes into the open document, as a change to the
// stored one alone would be missed by the page and its next save. Otherwise the stored kind is
// changed. Both are looked up by id when the call is made, so callers should hold on to the id and
// not to a studio.
Task<> ItemStudio::Change(std::string id, std::function<void(ItemDef&)> change) {
  ItemStudio* open = ItemsSection::Current().studio();
  if (open && open->def().id == id)
    open->document_->Amend(change);
  else
    co_await Document::ChangeKept(QueltItems::Library(), id, std::move(change));
}

void ItemStudio::BuildWindow() {
  using Item = QueltContextMenu::Item;
  language_ = QueltLoc::Language();
  studio_ = Studio::Make("QueltItemStudio", {.backKey = "items.library.title", .list = false, .detailsWidth = 340});
  studio_->Closing.Listen(this, &ItemStudio::Close);
  Box& portrait = studio_->Portrait();  // small windows show it, too
  Factory::Column(portrait, 10, {16, 16, 16, 14});
  const CreatorUI::List list = CreatorUI::Scroll(portrait, "Look");
  Factory::Size(list.view, -1, -1, 1, 1);
  look_ = list.content;
  studio_->SetMore([]() -> std::vector<Item> {
    return {
        Item::Keyed("list.duplicate", "library_add",
                    Action<>([] { ItemsSection::Current().DuplicateOpen().Forget(); })),
        Item::Line(),
        Item::Keyed("common.delete", "delete", Action<>([] { ItemsSection::Current().DeleteOpen().Forget(); }), true)};
  });
  // The document is handed the studio, so the studio has to be made first. Fill listens to
  // Replaced because the contents can then change without passing through Do, and the page would
  // go on showing the old ones.
  document_ = Make<Document>(QueltItems::Library(), *studio_, "items.");
  document_->Replaced.Listen(this, &ItemStudio::Fill);
}

void ItemStudio::Close() {
  // Saving is started and not waited for: the window hides at once, and Closed is raised while the
  // save may still be running.
  document_->Save().Forget();
  studio_->Show(false);
  Closed();
}

template <class F>
void ItemStudio::Do(F change, bool redraw) {
  // Fill throws away the controls of the page and builds new ones. Pass false for redraw where the
  // control already shows what was entered and no other row depends on it; otherwise the field in
  // use would be replaced under the person's hands.
  document_->Do(change);
  if (redraw) Fill();
}

// ---- the page

void ItemStudio::Fill() { CreatorUI::Refill(studio_->stage(), {this, &ItemStudio::Build}); }

void ItemStudio::Build() {
  const std::string own = def().name.Get(language_);  // the name that another one would take the place of
  studio_->SetName(own.empty() ? def().Name() : own,
                   {this,
                    [this](const std::string& name) {
                      Do([&](ItemDef& def) { def.name.Set(language_, Text::Cut(name, LongestName)); });
                    }},
                   LongestName);
  std::vector<Studio::Language> languages;
  for (const auto& language : QueltLoc::Available) {
    const std::string code(language.code);
    // The flag marks a language in which the name has no text yet.
    languages.push_back({code, def().name.In(code).empty()});
  }
  studio_->SetLanguages(languages, language_, {this, [this](const std::string& code) {
                                                 // The language must be set before Fill, since the
                                                 // rows read their texts in it, and their handlers
                                                 // write to whatever it is when they run.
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
  FieldName(page, "items.description");
  TextField& about = CreatorUI::Area(
      page, "items.description.placeholder", def().description.In(language_),
      {this,
       [this](const std::string& typed) {
         Do([&](ItemDef& def) { def.description.Set(language_, Text::Cut(Text::Trim(typed), LongestAbout)); }, false);
       }},
      88);
  about.limit = LongestAbout;
  TranslationHint::Add(about, def().description, language_);
  AddTags(page);
}

void ItemStudio::AddTags(Node& page) {
  FieldName(page, "items.tags");
  Box& row = CreatorUI::Row(page, "Tags", 6, 38);
  // Each button keeps a copy of its tag and removes it by value. An index could point at another
  // tag if the list has changed since the row was drawn.
  for (size_t i = 0; i < def().tags.size(); ++i) {
    QueltButton& tag =
        CreatorUI::Button(row, "", ButtonVariant::Secondary, "",
                          {this, [this, tag = def().tags[i]] { Do([&](ItemDef& def) { std::erase(def.tags, tag); }); }},
                          ControlSize::Small, "items.tags.remove.tip");
    tag.label->SetText(def().tags[i] + "  ×");
  }
  // With six tags there is no field for a seventh.
  if (def().tags.size() >= MostTags) return;
  CreatorUI::Field(row, "items.tags.add", "",
                   {this,
                    [this](const std::string& typed) {
                      const std::string tag = Text::Trim(typed);
                      // Empty, too long and already present tags are dropped without a change to
                      // the document, so nothing is added that would have to be taken back.
                      if (tag.empty() || Text::Length(tag) > LongestTag || def().HasTag(tag)) return;
                      Do([&](ItemDef& def) { def.tags.push_back(tag); });
                    }},
                   180)
      .limit = LongestTag;
}

void ItemStudio::AddProperties(Node& page) {
  Factory::Divider(page);
  CreatorUI::Overline(page, "items.editor.properties");
  if (def().properties.empty()) CreatorUI::Hint(page, "items.properties.none");
  for (const ItemProperty& property : def().properties) AddProperty(page, property);
  CreatorUI::Button(page, "items.properties.add", ButtonVariant::Secondary, "add",
                    {this,
                     [this] {
                       Do([&](ItemDef& def) {
                         const std::string name = QueltLoc::GetIn(language_, "items.properties.newName");
                         // The key is what handlers and the values of placed items go by, so it
                         // must be unique within the kind and stays the same when the property is
                         // renamed.
                         ItemProperty property{.key = def.FreeKey(name), .value = 0};
                         property.name.Set(language_, name);
                         def.properties.push_back(std::move(property));
                       });
                     }},
                    ControlSize::Small, "items.properties.add.tip")
      .SetInteractable(def().properties.size() < MostProperties);
}

// Another device may have removed it while a list was open here.
template <class F>
void ItemStudio::DoProperty(const std::string& key, F change, bool redraw) {
  // The property is looked up twice: first in the current kind, so that one that is gone causes no
  // change at all, then in the definition that Do hands over, as that is the one to be altered.
  const auto is = [&](const ItemProperty& property) { return property.key == key; };
  if (std::ranges::none_of(def().properties, is)) return;
  Do([&](ItemDef& def) { change(*std::ranges::find_if(def.properties, is)); }, redraw);
}

void ItemStudio::AddProperty(Node& page, const ItemProperty& property) {
  constexpr size_t LongestProperty = 30, LongestUnit = 8;
  // The handlers below copy the key and never keep the property itself. It lives in a vector of
  // the document, and adding or removing one can move it in memory.
  const std::string& key = property.key;
  Box& row = CreatorUI::Row(page, "Property_" + property.key, 8, 40);
  const std::string own = property.name.In(language_);
  // Without a name in this language, the field shows the one that Get finds instead.
  TextField& field = CreatorUI::Field(row, "items.properties.name", own.empty() ? property.name.Get() : own, {}, 200);
  field.limit = LongestProperty;
  field.ended.Listen(this, [this, key, &field](const std::string& typed) {
    const std::string name = Text::Trim(typed);
    const ItemProperty* now = def().Property(key);
    if (name.empty()) return field.SetQuietly(now ? now->name.Get(language_) : "");  // it keeps the one it has
    // A field that was merely visited is left alone. If it shows a name borrowed from another
    // language, storing that would turn it into a translation that nobody has typed.
    if (field.altered()) DoProperty(key, [&](ItemProperty& changed) { changed.name.Set(language_, name); }, false);
  });
  std::vector<std::string> kinds;
  for (const char* kind : ItemProperty::Kinds)
    kinds.push_back(QueltLoc::Get(std::string("items.properties.kind.") + kind));
  const int chosen = CreatorLists::PlaceIn(ItemProperty::Kinds, property.kind);
  CreatorUI::Dropdown(
      row, kinds, chosen,
      {this,
       [this, key](int kind) {
         DoProperty(key, [&](ItemProperty& changed) {
           changed.kind = ItemProperty::Kinds[static_cast<size_t>(kind)];
           // A value of the old kind would not fit the new one, so it starts afresh: a number 12
           // that becomes a yes/no turns into false, and the other kinds get an empty text. The
           // page is drawn again, as the value field and the unit depend on the kind.
           changed.value = changed.IsNumber() ? Json(0) : changed.kind == ItemProperty::YesNo ? Json(false) : Json("");
         });
       }},
      150);
  ItemValueField::Add(row, property, property.value,
                      {this, [this, key](const Json& value) {
                         DoProperty(key, [&](ItemProperty& changed) { changed.value = value; }, false);
                       }});
  if (property.kind == ItemProperty::Number) {
    CreatorUI::Field(
        row, "items.properties.unit", property.unit,
        {this,
         [this, key](const std::string& typed) {
           DoProperty(
               key, [&](ItemProperty& changed) { changed.unit = Text::Cut(Text::Trim(typed), LongestUnit); }, false);
         }},
        80)
        .limit = LongestUnit;
  }
  CreatorUI::IconButton(
      row, "Remove", "delete", "items.properties.remove.tip",
      {this,
       [this, key] {
         Do([&](ItemDef& def) { std::erase_if(def.properties, [&](const auto& one) { return one.key == key; }); });
       }},
      ControlSize::Small);
}

// Something that goes neither into the hand nor into the bag could never be taken.
void ItemStudio::AddGetting(Node& page) {
  Factory::Divider(page);
  CreatorUI::Overline(page, "items.editor.getting");
  // These switches redraw the page, since setting one can turn another one on.
  const auto turn = [&](const char* key, bool on, auto set) {
    CreatorUI::SwitchRow(page, key, std::string(key) + ".hint", on,
                         {this, [this, set](bool now) { Do([&](ItemDef& def) { set(def, now); }); }});
  };
  // Turning one way off turns the other on if needed: with hand on and bag off, switching hand off
  // gives hand off and bag on. The bag switch below does the same in reverse.
  turn("items.carry.hand", def().carry.hand, [](ItemDef& def, bool on) {
    def.carry.hand = on;
    def.carry.bag = def.carry.bag || !on;
  });
  turn("items.carry.bag", def().carry.bag, [](ItemDef& def, bool on) {
    def.carry.bag = on;
    def.carry.hand = def.carry.hand || !on;
  });
  // Taking by touch puts the bag on as well; turning touch off leaves the bag as it is.
  turn("items.carry.touch", def().carry.touch, [](ItemDef& def, bool on) {
    def.carry.touch = on;
    def.carry.bag = def.carry.bag || on;
  });
  // The list counts from 0 and hands from 1: the first entry stores 1, the second 2.
  CreatorUI::Dropdown(CreatorUI::LabelledRow(page, "items.hands", LabelWidth, "items.hands.tip"),
                      {QueltLoc::Get("items.hands.one"), QueltLoc::Get("items.hands.two")}, def().hands == 2,
                      {this, [this](int chosen) { Do([&](ItemDef& def) { def.hands = chosen + 1; }, false); }});
  CreatorUI::Field(CreatorUI::LabelledRow(page, "items.stack", LabelWidth, "items.stack.tip"), "",
                   std::to_string(def().stack),
                   {this,
                    [this](const std::string& typed) {
                      float number = 0;
                      if (!UI::QueltNumbers::TryParse(typed, number)) return Fill();  // the old one counts
                      // Rounded first, then kept within 1 to 99: 2.6 becomes 3, 0 becomes 1 and
                      // 250 becomes 99. The redraw shows the number that was really stored.
                      Do([&](ItemDef& def) { def.stack = std::clamp(Numbers::RoundToInt(number), 1, 99); });
                    }},
                   90, true, 36);
  turn("items.lookCloser", def().lookCloser, [](ItemDef& def, bool on) { def.lookCloser = on; });
}

void ItemStudio::AddClue(Node& page) {
  Factory::Divider(page);
  // Saving a clue doesn't redraw by itself. The editor gets Fill as its own way to ask for that
  // when its rows have to change.
  ClueEditor::Build(
      page,
      {.now = def().clue,
       .save = {this,
                [this](const std::optional<ClueDef>& clue) { Do([&](ItemDef& def) { def.clue = clue; }, false); }},
       .redraw = {this, &ItemStudio::Fill},
       .words = def().Name(),
       .hasPicture = true,
       .hintKey = "items.clue.hint"});
  if (!def().clue) return;
  // A clue that appears on looking needs lookCloser to be on; the hint at the end says so while it
  // is off. Changing the moment redraws the page, so the hint comes and goes with it.
  const bool looks = def().clueWhen == ItemDef::ClueOnLook;
  CreatorUI::Dropdown(CreatorUI::LabelledRow(page, "items.clue.when", LabelWidth, "items.clue.when.tip"),
                      {QueltLoc::Get("items.clue.when.take"), QueltLoc::Get("items.clue.when.look")}, looks,
                      {this, [this](int chosen) {
                         Do([&](ItemDef& def) { def.clueWhen = chosen ? ItemDef::ClueOnLook : ItemDef::ClueOnTake; });
                       }});
  if (looks && !def().lookCloser) CreatorUI::Hint(page, "items.clue.needsLook");
}

// ---- the thing itself

void ItemStudio::AddLook() {
  // Open calls this once, apart from Fill: edits of the page don't rebuild the turntable.
  Box& details = *look_;
  CreatorUI::Clear(details);
  Box& stage = CreatorUI::Card(details, "Stage", ColorRole::SurfaceSunken, 16, 0, 0);
  Factory::Size(stage, 300, 300);
  LitStage::Paint(*stage.node().Get<Image>(), 16, LitStage::UnderThings);
  stage.node().Add<UI::QueltPaper>();
  Box& turntable = Factory::Rect(stage, "Turntable");
  Factory::Size(turntable, 300, 300);
  ItemTurntable::Make(turntable, def().id, 600);
  CreatorUI::Label(details, "items.editor.turn", TextRole::Caption, ColorRole::TextMuted)
      .SetAlign(AlignX::Center, AlignY::Middle);
  // A picture needs a placed item of this kind to shoot. Placing needs none, but a stored model, a
  // room and edit mode.
  const bool placed = ItemVisuals::SourceOf(def().id), inRoom = QueltCreatorNet::Online();
  const bool may = inRoom && def().model.IsSet() && EditMode::IsOn();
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
  if (!may)
    CreatorUI::Hint(details, !inRoom             ? "items.editor.place.inRoom"
                             : !EditMode::IsOn() ? "items.editor.place.editMode"
                             : placed            ? "items.editor.place.isThere"
                                                 : "items.editor.place.noObject");
}

Task<> ItemStudio::TakePicture() {
  // Looked up again on each press, as the item may have left the scene since the button was drawn.
  // Without one the picture stays empty, nothing is uploaded and the failure is shown.
  const QueltItem* source = ItemVisuals::SourceOf(def().id);
  std::string png = source ? ItemVisuals::Shoot(source->node(), 256) : "";
  const bool taken = !png.empty() && co_await ItemMaking::AddPicture(def().id, std::move(png));
  QueltToasts::ShowKey(taken ? "items.editor.pictureTaken" : "items.editor.pictureFailed",
                       taken ? ToastKind::Success : ToastKind::Error);
}

Task<> ItemStudio::Place() {
  // Held until the end, because placing_ and Close are used after the wait, when the section may
  // have let go of this studio. The flag makes a second press during the wait do nothing, and is
  // cleared on failure, too, so that one can try again.
  const Own<ItemStudio> keep(this);
  if (std::exchange(placing_, true)) co_return;
  document_->Save().Forget();
  const bool placed = co_await ItemMaking::Place(def());
  placing_ = false;
  if (!placed || ItemsSection::Current().studio() != this) co_return;  // who has gone on isn't taken away from there
  Close();
  QueltLibrary::Close();
}

}  // namespace Quelt::Creator
