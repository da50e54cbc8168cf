/*
 * Fills the laboratory page of the catalogue with cards and places what is clicked. Build sets up
 * chips, search box and shelf; after that, a change of category or search text goes through Show,
 * which works out entries_ anew and tells the shelf how many there are. The shelf gets its cards
 * from BuildCard, and Fill puts an entry on one by its index, so entries_ must match the number
 * last given to the shelf. The chosen category is shared by all pages, the typed words belong to
 * one.
 */
#include "app/lab/kits/LabMenu.h"

#include "app/interface/cards/QueltCardFeel.h"
#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/kit/QueltSprites.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/panels/KindLabel.h"
#include "app/interface/panels/ShelfCard.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/widgets/InLine.h"
#include "app/interface/widgets/QueltButtonGround.h"
#include "app/lab/core/LabKinds.h"
#include "app/lab/kits/LabKits.h"
#include "app/lab/kits/LabPictures.h"
#include "app/making/catalogue/PrefabPhotonSpawnManager.h"
#include "app/making/catalogue/QueltMediaCard.h"
#include "app/making/documents/FollowsDocuments.h"
#include "app/making/library/QueltCatalogueSearch.h"
#include "app/making/library/QueltModelBrowser.h"
#include "app/making/panels/AlikeWords.h"
#include "app/making/panels/CreatorEdit.h"
#include "app/making/toolbox/QueltSpawnLanding.h"
#include "app/making/toolbox/ToolboxTiles.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "base/Text.h"
#include "engine/scene/Scene.h"

namespace Quelt::Interactables {

using namespace Creator;
using Factory = UI::QueltUIFactory;
using UI::QueltCardFactory, UI::QueltCardView;

namespace {

constexpr float WiderOnPhones = 1.45f;  // letters are larger there

// What a thing does takes up to two lines.
float SecondLine() { return UI::QueltPhoneSize::IsPhone() ? 28 : 18; }
constexpr float CardHeight = QueltCardFactory::CellHeight,
                NoButtons = 8;  // other cards have some below their words, and are so much higher

// Measures the words without wrapping and keeps 20 units free beside them. The shelf asks this
// through isLow, for cards that can do without the second line.
bool IsOneLine(const std::string& words, float card) {
  constexpr float Beside = 20;
  TextLayout line;
  line.Set(words, {.size = UI::QueltThemes::Current()->typography.caption, .tags = false, .wrap = false});
  return line.Measure().x <= card - Beside;
}

// Things that labs need and that the rest of the system has already.
struct General {
  const char *name, *prefab;
};
constexpr General Kept[]{{"lab.gen.chair", "SittingChair"},
                         {"lab.k.counter", "CounterVariable"},
                         {"lab.k.dice", "Dice"},
                         {"lab.gen.whiteboard", "Object 2"}};

void AddKitTag(QueltCardView& card) {
  KindLabel::OnPicture(*card.picture->node().parent(), "lab.kit.tag").node().name = "KitTag";
}

Task<Ref<RuntimeMadeObject>> PlaceAt(std::string prefab, std::string name, CreatorEdit::Spot spot) {
  return PrefabPhotonSpawnManager::Place(std::move(prefab), std::move(name),
                                         {spot.place, Quaternion::Around(Up, spot.heading), One});
}

// The entry is a copy, because the list it came from may be replaced while the object is being
// made.
Task<> PlaceThing(LabMenu::Entry entry) {
  UI::QueltModelBrowser::Close();
  const CreatorEdit::Spot spot = CreatorEdit::NewSpot();
  const Ref<RuntimeMadeObject> made = co_await PlaceAt(entry.prefab, entry.name, spot);
  if (made) QueltSpawnLanding::WhereOneLooks(made->node(), spot.place);
}

}  // namespace

// ---- what there is

std::vector<LabMenu::Entry> LabMenu::Entries(std::string_view category) {
  const bool all = category == "all", kitsOnly = category == "kits";
  std::vector<Entry> entries;
  for (const LabKits::Kit& kit : LabKits::All()) {
    // A kit is listed under all, under kits and under its own category: the laser maze also under
    // physics.
    if (!all && !kitsOnly && category != kit->category) continue;
    entries.push_back({kit->Name(), QueltLoc::Get(kit->builtIn ? "lab.kit." + kit->id + ".line" : "lab.kit.own"),
                       std::string(LabKits::Prefix) + kit->id, true});
  }
  if (kitsOnly) return entries;
  for (const KindDef& kind : LabKinds::All()) {
    if (kind.listed && (all || category == kind.category) && Templates::Has(kind.prefab))
      entries.push_back({QueltLoc::Get(kind.NameKey()), QueltLoc::Get(kind.LineKey()), kind.prefab});
  }
  // The general things close the list, and show only under all and general.
  if (!all && category != LabKinds::General) return entries;
  for (const General& thing : Kept) {
    if (Templates::Has(thing.prefab)) entries.push_back({QueltLoc::Get(thing.name), "", thing.prefab});
  }
  return entries;
}

void LabMenu::Place(const Entry& entry) {
  if (entry.isKit)
    LabKits::Place(entry.prefab);
  else
    PlaceThing(entry).Forget();
}

// Counters, dice and boards have tiles of their own.
void LabMenu::AddToToolbox() {
  for (const KindDef& kind : LabKinds::All()) {
    if (!kind.listed || !Templates::Has(kind.prefab)) continue;
    // The tile holds the key and not the text, so the name follows the language at the moment of
    // placing. Here the caller gives the spot, while PlaceThing chooses its own.
    ToolboxTiles::Add({.id = "lab." + kind.id,
                       .icon = kind.icon,
                       .key = kind.NameKey(),
                       .place = [prefab = kind.prefab, key = kind.NameKey()](
                                    CreatorEdit::Spot spot) { return PlaceAt(prefab, QueltLoc::Get(key), spot); },
                       .standsOnTables = kind.sub != "stations",
                       .isOnlyFound = true});
  }
}

// ---- the page

void LabMenu::Build(Node& page) {
  // Adding the component can call OnEnable, and so Show, before the shelf exists. Show then
  // returns at once, which is why it is called again below.
  auto& menu = page.Add<LabMenu>();
  Factory::Column(page, 14, {40, 40, 20, 24});
  Box& head = CreatorUI::Row(page, "Head", 16, 44);
  menu.chips_ = CreatorUI::Row(head, "LabCategories", 8, 44).node();
  CreatorUI::Spring(head);
  menu.search_ =
      Ref<UI::QueltCatalogueSearch>(UI::QueltCatalogueSearch::Box(head, 1, "list.search", {&menu, &LabMenu::Find}));
  const float width = QueltCardFactory::CellWidth * (UI::QueltPhoneSize::IsPhone() ? WiderOnPhones : 1);
  menu.shelf_ = CreatorShelf::Build(
      page, "LabCatalogue",
      {.size = {width, CardHeight - NoButtons + SecondLine()},
       .columns = 0,
       .between = 16,
       .margin = 0,
       .spare = SecondLine(),
       .isLow = [&menu](size_t item, float card) { return IsOneLine((*menu.entries_)[item].line, card); }},
      [&menu](Node& shelf) -> Node& { return menu.BuildCard(shelf); },
      [&menu](Node& card, size_t item) { menu.Fill(card, item); });
  Factory::Size(*menu.shelf_, -1, 0, 1, 1);
  menu.shelf_->node().Add<UI::BarInMargin>();
  menu.Show();
  FollowsDocuments::On(page, {&menu, &LabMenu::Show});  // own kits
}

void LabMenu::Show() {
  if (!shelf_) return;  // it is being built
  BuildChips();
  // Typed words are looked for in all categories.
  entries_ = Entries(typed_.empty() ? std::string_view(*category_) : "all");
  if (!typed_.empty()) {
    const std::vector<std::string> words = AlikeWords::Of(typed_);
    std::erase_if(*entries_, [&](const Entry& entry) { return !Finds(entry, words); });
    // Names that contain the typed text itself move to the front: for "mirror", a thing called so
    // comes before one whose line only mentions it. Within both groups the order stays.
    std::ranges::stable_partition(
        *entries_, [this](const Entry& entry) { return Text::Folded(entry.name).find(typed_) != std::string::npos; });
  }
  shelf_->Show(entries_->size());
}

bool LabMenu::Finds(const Entry& entry, const std::vector<std::string>& words) {
  return AlikeWords::Any(Text::Folded(entry.name + " " + entry.line), words);
}

void LabMenu::Find(const std::string& words) {
  // Folded once here, as Show compares it with folded names. Text of spaces alone becomes empty
  // and brings back the chosen category.
  typed_ = Text::Folded(Text::Trim(words));
  Show();
  shelf_->ScrollTo(0);
}

void LabMenu::BuildChips() {
  CreatorUI::Clear(*chips_);
  for (const char* category : Categories) {
    auto choose = [this, category] {
      // Set before the search box is emptied, so a Show caused by that already lists the new
      // category.
      category_ = std::string(category);
      if (search_) search_->Empty();  // else the words would still be looked for everywhere
      // Show looks at typed_ and not at the box, so both must be emptied.
      typed_.clear();
      Show();
      shelf_->ScrollTo(0);
    };
    QueltButton& chip =
        CreatorUI::Button(*chips_, std::string("lab.cat.") + category, ButtonVariant::Secondary, "", {this, choose});
    // While words are typed, all is marked, but category_ keeps the choice for when they are gone.
    chip.SetSelected(category == (typed_.empty() ? std::string_view(*category_) : "all"));
    UI::QueltButtonGround::Set(chip, UI::QueltButtonGround::Kind::Filter);
  }
}

Node& LabMenu::BuildCard(Node& shelf) {
  QueltCardView& card = Creator::ShelfCard::Build(shelf, "", "");
  for (const Component* part :
       std::initializer_list<const Component*>{card.add.Get(), card.more.Get(), card.folderArt.Get(), card.track.Get(),
                                               card.flag.Get(), card.statusMark.Get()})
    part->node().SetActive(false);
  card.badge->node().parent()->SetActive(false);
  UI::QueltMediaCard::SeeWhole(card);
  UI::QueltIconSprites::Set(card.art.Get(), "science_lg");
  AddKitTag(card);
  // All hangs from the top: rows with shorter words are lower.
  const auto hang = [](Box& box, float more) {
    // Turns offsets from the bottom edge into offsets from the top. In a card 200 high, edges at
    // 20 and 60 become -180 and -140. An upper edge that isn't tied to the bottom keeps its
    // offset, and more lets the lower edge hang further down.
    const Vector2 low = box.offsetMin(), high = box.offsetMax() - Vector2{0, box.anchorMax().y > 0 ? 0 : CardHeight};
    box.SetAnchors({0, 1}, {1, 1}).SetOffsetMin(low - Vector2{0, CardHeight + more}).SetOffsetMax(high);
  };
  Box& line = *card.status->node().parent()->Get<Box>();
  hang(*card.mat->node().parent()->Get<Box>(), 0);
  hang(card.title->box(), 0);
  hang(line, SecondLine());
  line.node().Get<RowLayout>()->SetAlign(Align::UpperLeft);
  card.status->SetWrap(true);
  UI::QueltCardFeel::On(card, card.plate.Get(), nullptr);
  card.node().Add<::Button>([](::Button& made) { made.tinted = false; });
  return card.node();
}

// The card may have shown another entry before, so all that depends on the entry is set each time,
// the empty picture included.
void LabMenu::Fill(Node& node, size_t item) {
  const Entry& entry = (*entries_)[item];
  auto& card = *node.Get<QueltCardView>();
  // Without tags, angle brackets in the name of an own kit appear as typed.
  card.title->SetTags(false).SetText(entry.name);
  card.status->SetTags(false).SetText(entry.line);
  node.Need<UI::QueltTooltipTarget>().SetText(entry.line);  // the card shows its first words
  card.picture->node().parent()->Child("KitTag")->SetActive(entry.isKit);
  card.picture->SetSprite(nullptr).SetColor({1, 1, 1, 0});
  card.art->node().SetActive(true);
  node.name = entry.prefab;  // the card may show something else when the picture comes
  // A picture taken earlier arrives within this call, so the name must be set by now; one that
  // comes late is dropped if the name has changed. A thing without a picture gets no call and
  // keeps its icon.
  LabPictures::Bring(entry.prefab, {&card, [&card, prefab = entry.prefab](const Own<Sprite>& picture) {
                                      if (card.node().name != prefab) return;
                                      card.picture->SetSprite(picture).SetColor({1, 1, 1, 1});
                                      card.art->node().SetActive(false);
                                    }});
  auto& button = *node.Get<::Button>();
  // Otherwise a click would also place what the card showed before.
  button.clicked.Clear();
  // The entry is copied, as entries_ may have been rebuilt by the time of the click.
  button.clicked.Listen(Action<>(this, [entry] { Place(entry); }));
}

}  // namespace Quelt::Interactables
