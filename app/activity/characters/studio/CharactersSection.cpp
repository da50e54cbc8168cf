#include "app/activity/characters/studio/CharactersSection.h"

#include "app/activity/characters/QueltCharactersPanel.h"
#include "app/activity/characters/studio/CharacterStudio.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/making/documents/NewDocument.h"
#include "base/Text.h"
#include "engine/interface/controls/TextField.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using UI::QueltToasts;
using UI::ToastKind;

namespace {

constexpr int DialogOrder = 29005;
PerRun<Own<CharactersSection>> current;

QueltCharacters::Store& Library() { return QueltCharacters::Library(); }

std::string Meta(const CharacterDef& character) {
  const std::string role = character.role.Get();
  if (!role.empty()) return role;
  if (character.phrases.empty()) return QueltLoc::Get("characters.source." + character.body.source);
  const size_t count = character.phrases.size();
  return QueltLoc::Plural("characters.meta.phrases", static_cast<int>(count), {count});
}

}  // namespace

CharactersSection& CharactersSection::Current() {
  if (!*current) *current = Make<CharactersSection>();
  return **current;
}

CharactersSection::~CharactersSection() = default;

void CharactersSection::Boot() {
  QueltLibrary::Register(Own<CharactersSection>(Current()));
  Library().MineChanged.Listen(&Current(), &CharactersSection::Renew);
}

void CharactersSection::StartNew() {
  QueltLibrary::Open(CharacterDef::Kind);
  Current().AskName();
}

int CharactersSection::Count() const { return Library().MineRead() ? static_cast<int>(Library().Mine().size()) : -1; }

void CharactersSection::Open(CharacterDef character) {
  if (studio_) studio_->Close();
  studio_ = CharacterStudio::Open(std::move(character));
  studio_->Closed.Listen(this, [this] { studio_ = nullptr; });
}

void CharactersSection::Opened() {
  if (user_ != LibrarySort::Who()) {  // what somebody else had open is none of the next one's business
    user_ = LibrarySort::Who();
    studio_ = nullptr;
    browser_ = nullptr;
  }
  Library().LoadMine(true).Forget();
}

void CharactersSection::Leaving() {
  if (studio_) studio_->document().Save().Forget();
}

// ---- the list

void CharactersSection::Renew() {
  if (!QueltLibrary::IsOpenOn(Id())) return;
  if (!browser_ || !browser_->Renew()) QueltLibrary::Refresh();
}

void CharactersSection::Build(Node& page) {
  Library().LoadMine().Forget();
  if (!browser_) {
    browser_ =
        Make<LibraryBrowser>(LibraryBrowser::Setup{.kind = CharacterDef::Kind,
                                                   .titleKey = "characters.library.title",
                                                   .newKey = "characters.new",
                                                   .newTipKey = "characters.new.tip",
                                                   .newIcon = "person_add",
                                                   .make = {this, &CharactersSection::AskName},
                                                   .emptyIcon = "person",
                                                   .emptyTitleKey = "characters.empty.title",
                                                   .emptyHintKey = "characters.empty.hint",
                                                   .loadingKey = "characters.library.loading",
                                                   .items =
                                                       [] {
                                                         std::vector<LibraryBrowser::Item> items;
                                                         for (const CharacterDef& one : Library().Mine())
                                                           items.push_back({one.id, one.Name(), ""});
                                                         return items;
                                                       },
                                                   .read = [] { return Library().MineRead(); },
                                                   .failing = [] { return Library().MineFailing(); },
                                                   .card = &CharactersSection::Card,
                                                   .cell = {236, 214},
                                                   .open = {this,
                                                            [this](const std::string& id) {
                                                              if (auto character = Library().FindMine(id))
                                                                Open(*character);
                                                            }},
                                                   .duplicate = Action<const std::string&>([](const std::string& id) {
                                                     if (auto character = Library().FindMine(id))
                                                       Duplicate(*character).Forget();
                                                   }),
                                                   .erase = &CharactersSection::Erase});
  }
  browser_->Build(page);
}

Box& CharactersSection::Card(Node& place, const std::string& id) {
  constexpr float Picture = 140;
  const auto known = Library().FindMine(id);
  const CharacterDef character = known ? *known : CharacterDef();
  Box& card = CreatorUI::Card(place, "Character_" + id, ColorRole::SurfaceRaised, 16, 0, 0);
  Box& area = CreatorUI::Card(card, "Area", ColorRole::SurfaceSunken, 16, 0, 0);
  Factory::Size(area, -1, Picture, 1);
  QueltCharactersPanel::FillPicture(area, character, 76);
  Box& words = CreatorUI::Column(card, "Words", 2, {14, 14, 10, 10});
  const auto line = [&](const std::string& text, TextRole role, ColorRole colour) {
    Label& label = CreatorUI::Words(words, text, role, colour);
    label.SetWrap(false).SetTags(false).SetOverflow(Overflow::Ellipsis);
    Factory::Size(label, -1, 22, 1).SetMinWidth(0);
  };
  line(character.Name(), TextRole::BodyStrong, ColorRole::TextPrimary);
  line(Meta(character), TextRole::Caption, ColorRole::TextMuted);
  return card;
}

Task<QueltCharacters::Store::Typed> CharactersSection::Duplicate(CharacterDef character) {
  QueltCharacters::NameAsCopy(character);
  character.id.clear();
  character.version = 0;
  const QueltCharacters::Store::Made made = co_await Library().Create(std::move(character));
  if (!made.document) QueltToasts::ShowKey("characters.createFailed", ToastKind::Error);
  co_return made.document;
}

Task<bool> CharactersSection::Erase(std::string id) {
  co_return NewDocument::Deleted("characters", co_await Library().Delete(std::move(id)));
}

// ---- a new one

void CharactersSection::AddSource(Node& grid, std::string_view source) {
  const std::string key = "characters.source." + std::string(source);
  Box& card = CreatorUI::Card(grid, "Source_" + std::string(source), ColorRole::SurfaceRaised, 12, 14, 4);
  CreatorUI::Label(card, key, TextRole::BodyStrong);
  CreatorUI::Hint(card, key + ".hint");
  Image& edge = Factory::Outline(card, "Chosen", ColorRole::Accent, 12, 2);
  CreatorUI::Loose(edge);
  edge.node().SetActive(source == source_);
  edges_.emplace_back(source, edge.node());
  card.node().Add<::Button>().clicked.Listen(this, [this, picked = std::string(source)] {
    source_ = picked;
    for (const auto& [name, shown] : edges_) {
      if (shown) shown->SetActive(name == picked);
    }
  });
}

void CharactersSection::AskName() {
  source_ = CharacterBody::Platform;
  edges_.clear();
  dialog_ = CreatorUI::MakeModal("QueltNewCharacter", "characters.new.title", 760, 0, true, DialogOrder);
  const Action<> close(this, [this] { dialog_ = nullptr; });
  dialog_->Closing.Listen(close);
  Box& named = CreatorUI::Column(*dialog_->body, "Name", 8);
  CreatorUI::Label(named, "characters.name", TextRole::BodySmall, ColorRole::TextSecondary);
  TextField& field =
      CreatorUI::Field(named, "characters.name.placeholder", QueltLoc::Get("characters.new.defaultName"), {});
  CreatorUI::Label(*dialog_->body, "characters.new.startFrom", TextRole::BodySmall, ColorRole::TextSecondary);
  Box& grid = CreatorUI::Grid(*dialog_->body, "Sources", {344, 96}, 12);
  for (const std::string_view source : Offered) AddSource(grid, source);
  NewDocument::AskName(*dialog_, field, "characters", close,
                       {this, [this](const std::string& name) { Create(name).Forget(); }});
}

Task<> CharactersSection::Create(std::string name) {
  CharacterDef character;
  character.name.Set(Text::Cut(name, CharacterStudio::LongestName));
  character.body.source = source_;
  const Own<CreatorModal> dialog = dialog_;
  const QueltCharacters::Store::Made made = co_await Library().Create(std::move(character));
  if (made.document) {
    if (dialog_ == dialog) dialog_ = nullptr;
    if (browser_) browser_->Reveal(made.document->id);
    Open(*made.document);
    co_return;
  }
  NewDocument::Refused(dialog_.Get(), "characters", made.reply);
}

}  // namespace Quelt::Creator
