#include "app/activity/dialogues/studio/DialoguesSection.h"

#include "app/activity/dialogues/studio/DialoguePreview.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/making/documents/NewDocument.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "engine/interface/controls/TextField.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using UI::QueltToasts;
using UI::ToastKind;

namespace {

constexpr int DialogOrder = 29005;
PerRun<Own<DialoguesSection>> current;

DialogueLibrary::Store& Library() { return DialogueLibrary::Library(); }

std::string Counted(std::string_view key, size_t count) {
  return QueltLoc::Plural(key, static_cast<int>(count), {static_cast<int64_t>(count)});
}

}  // namespace

DialoguesSection& DialoguesSection::Current() {
  if (!*current) *current = Make<DialoguesSection>();
  return **current;
}

void DialoguesSection::Boot() {
  DialoguesSection& section = Current();
  QueltLibrary::Register(*current);
  QueltLibrary::AddTool(section);
  Library().MineChanged.Listen(&section, &DialoguesSection::Renew);
}

int DialoguesSection::Count() const { return Library().MineRead() ? static_cast<int>(Library().Mine().size()) : -1; }

void DialoguesSection::Open(DialogueDef dialogue) {
  if (studio_) studio_->Close();
  studio_ = DialogueStudio::Open(std::move(dialogue));
  studio_->Closed.Listen(this, [this] { studio_ = nullptr; });
}

void DialoguesSection::Opened() {
  if (user_ != LibrarySort::Who()) {  // what somebody else had open is none of the next one's business
    user_ = LibrarySort::Who();
    studio_ = nullptr;
    browser_ = nullptr;
  }
  Library().LoadMine(true).Forget();
}

void DialoguesSection::Leaving() {
  if (studio_) studio_->Save().Forget();
}

// ---- the list

void DialoguesSection::Renew() {
  if (!QueltLibrary::IsOpenOn(Id())) return;
  if (!browser_ || !browser_->Renew()) QueltLibrary::Refresh();
}

void DialoguesSection::Build(Node& page) {
  Library().LoadMine().Forget();
  if (!browser_) {
    browser_ = Make<LibraryBrowser>(LibraryBrowser::Setup{
        .kind = DialogueDef::Kind,
        .titleKey = "dialogues.library.title",
        .newKey = "dialogues.new",
        .newTipKey = "dialogues.new.tip",
        .make = {this, &DialoguesSection::AskName},
        .emptyIcon = "forum",
        .emptyTitleKey = "dialogues.empty.title",
        .emptyHintKey = "dialogues.empty.hint",
        .loadingKey = "dialogues.library.loading",
        .items =
            [] {
              std::vector<LibraryBrowser::Item> items;
              for (const DialogueDef& dialogue : Library().Mine()) items.push_back({dialogue.id, dialogue.Name(), ""});
              return items;
            },
        .read = [] { return Library().MineRead(); },
        .failing = [] { return Library().MineFailing(); },
        .card = [this](Node& place, const std::string& id) -> Box& { return Card(place, id); },
        .open = {this,
                 [this](const std::string& id) {
                   if (auto dialogue = DialogueLibrary::FindMine(id)) Open(*dialogue);
                 }},
        .duplicate = {this, [this](const std::string& id) { Duplicate(id).Forget(); }},
        .erase = &DialoguesSection::Erase,
        .menu = [](const std::string& id) -> LibraryBrowser::Menu {
          if (!QueltCreatorNet::Online()) return {};
          return {QueltContextMenu::Item::Keyed("dialogues.card.start", "play_arrow", Action<>([id] {
                                                  if (auto dialogue = DialogueLibrary::FindMine(id))
                                                    DialoguePreview::Start(*dialogue);
                                                }))};
        }});
  }
  browser_->Build(page);
}

Box& DialoguesSection::Card(Node& place, const std::string& id) const {
  const auto dialogue = DialogueLibrary::FindMine(id);
  const DialogueDef shown = dialogue ? *dialogue : DialogueDef();
  Box& card = CreatorUI::Card(place, "Dialogue_" + id, ColorRole::SurfaceRaised, 16, 14, 8);
  Box& top = CreatorUI::Row(card, "Top", 10, 38);
  const Color accent = CreatorUI::C(ColorRole::Accent);
  Image& cover = CreatorUI::Dot(top, accent.WithAlpha(0.18f), 38, false);
  cover.node().name = "Cover";
  Image& icon = CreatorUI::Icon(cover, "forum", 22, ColorRole::Accent);
  icon.box().SetAnchors({0.5f, 0.5f}).SetAnchoredPosition({});
  icon.pointerTarget = false;
  CreatorUI::Label(top, "dialogues.display." + shown.settings.display, TextRole::Caption, ColorRole::TextSecondary);
  Label& name = CreatorUI::Words(card, shown.Name(), TextRole::BodyStrong);
  name.SetWrap(true).SetOverflow(Overflow::Ellipsis).SetAlign(AlignX::Left, AlignY::Top);
  Factory::Size(name, -1, 44, 1);
  const std::string meta = Counted("dialogues.meta.speakers", shown.speakers.size()) + " · " +
                           Counted("dialogues.meta.steps", shown.nodes.size());
  CreatorUI::Words(card, meta, TextRole::Caption, ColorRole::TextMuted).SetWrap(false).SetOverflow(Overflow::Ellipsis);
  return card;
}

Task<> DialoguesSection::Duplicate(std::string id) {
  const auto dialogue = DialogueLibrary::FindMine(id);
  if (!dialogue) co_return;
  const DialogueLibrary::Store::Made made = co_await DialogueLibrary::Duplicate(*dialogue);
  if (!made.document) QueltToasts::ShowKey("dialogues.createFailed", ToastKind::Error);
}

Task<bool> DialoguesSection::Erase(std::string id) {
  co_return NewDocument::Deleted("dialogues", co_await Library().Delete(id));
}

// ---- a new one

void DialoguesSection::AskName() {
  display_ = DialogueSettings::Bubble;
  dialog_ = CreatorUI::MakeModal("QueltNewDialogue", "dialogues.new.title", 620, 0, true, DialogOrder);
  const Action<> close(this, [this] { dialog_ = nullptr; });
  dialog_->Closing.Listen(close);
  Box& named = CreatorUI::Column(*dialog_->body, "Name", 8);
  CreatorUI::Label(named, "dialogues.name", TextRole::BodySmall, ColorRole::TextSecondary);
  TextField& field =
      CreatorUI::Field(named, "dialogues.name.placeholder", QueltLoc::Get("dialogues.new.defaultName"), {});
  CreatorUI::Label(*dialog_->body, "dialogues.settings.display", TextRole::BodySmall, ColorRole::TextSecondary);
  CreatorUI::Choice(
      *dialog_->body, "Display", {"dialogues.display.bubble", "dialogues.display.subtitle"}, 0,
      {this, [this](int picked) { display_ = picked ? DialogueSettings::Subtitle : DialogueSettings::Bubble; }}, {},
      {"dialogues.display.bubble.hint", "dialogues.display.subtitle.hint"});
  CreatorUI::Hint(*dialog_->body, "dialogues.new.hint");
  NewDocument::AskName(*dialog_, field, "dialogues", close,
                       {this, [this](const std::string& name) { Create(name, display_).Forget(); }});
}

Task<> DialoguesSection::Create(std::string name, std::string display) {
  DialogueDef blank = DialogueLibrary::Blank(name, QueltLoc::Language());
  blank.settings.display = std::move(display);
  const Own<CreatorModal> dialog = dialog_;
  const DialogueLibrary::Store::Made made = co_await Library().Create(std::move(blank));
  if (made.document) {
    if (dialog_ == dialog) dialog_ = nullptr;
    if (browser_) browser_->Reveal(made.document->id);
    Open(*made.document);
    co_return;
  }
  NewDocument::Refused(dialog_.Get(), "dialogues", made.reply);
}

}  // namespace Quelt::Creator
