#include "app/activity/quizzes/studio/QuizzesSection.h"

#include "app/activity/quizzes/QuizLaunch.h"
#include "app/activity/quizzes/QuizLibrary.h"
#include "app/activity/quizzes/QuizResults.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/making/documents/NewDocument.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "base/Text.h"
#include "engine/interface/controls/DropDown.h"
#include "engine/interface/controls/TextField.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using UI::QueltToasts, UI::ToastKind;

namespace {

constexpr int DialogOrder = CreatorUI::ModalOrder + 5;
PerRun<Own<QuizzesSection>> current;

QuizLibrary::Store& Library() { return QuizLibrary::Library(); }

struct KindLook {
  const char* icon;
  Color colour;
};
KindLook LookOf(std::string_view kind) {
  if (kind == QuizDef::Practice) return {"edit_note", CreatorUI::C(ColorRole::Success)};
  if (kind == QuizDef::Poll) return {"bar_chart", {0.98f, 0.75f, 0.14f, 1}};
  if (kind == QuizDef::Survey) return {"assignment", {0.65f, 0.55f, 0.98f, 1}};
  return {"school", CreatorUI::C(ColorRole::Accent)};
}

std::string KindKey(std::string_view kind) { return "quiz.kind." + std::string(kind); }

}  // namespace

QuizzesSection& QuizzesSection::Current() {
  if (!*current) *current = Make<QuizzesSection>();
  return **current;
}

void QuizzesSection::Boot() {
  QuizzesSection& section = Current();
  QueltLibrary::Register(*current);
  QueltLibrary::AddTool(section);
  Library().MineChanged.Listen(&section, &QuizzesSection::Renew);
}

int QuizzesSection::Count() const { return QuizLibrary::MineRead() ? static_cast<int>(Library().Mine().size()) : -1; }

void QuizzesSection::Open(QuizDef quiz) {
  if (studio_) studio_->Close();
  studio_ = QuizStudio::Open(std::move(quiz));
  studio_->Closed.Listen(this, [this] { studio_ = nullptr; });
}

void QuizzesSection::Opened() {
  if (user_ != LibrarySort::Who()) {  // what somebody else had open is none of the next one's business
    user_ = LibrarySort::Who();
    studio_ = nullptr;
    browser_ = nullptr;
  }
  QuizLibrary::LoadMine(true).Forget();
}

void QuizzesSection::Leaving() {
  if (studio_) studio_->Save().Forget();
}

// ---- the list

void QuizzesSection::Renew() {
  if (!QueltLibrary::IsOpenOn(Id())) return;
  if (!browser_ || !browser_->Renew()) QueltLibrary::Refresh();
}

void QuizzesSection::Build(Node& page) {
  QuizLibrary::LoadMine().Forget();
  if (!browser_) {
    browser_ = Make<LibraryBrowser>(LibraryBrowser::Setup{
        .kind = QuizDef::Kind,
        .titleKey = "quiz.library.title",
        .newKey = "quiz.new",
        .newTipKey = "quiz.new.tip",
        .make = {this, &QuizzesSection::AskNew},
        .emptyIcon = "school",
        .emptyTitleKey = "quiz.empty.title",
        .emptyHintKey = "quiz.empty.hint",
        .loadingKey = "quiz.library.loading",
        .items =
            [] {
              std::vector<LibraryBrowser::Item> items;
              for (const QuizDef& quiz : Library().Mine()) items.push_back({quiz.id, quiz.Name(), quiz.kind});
              return items;
            },
        .read = &QuizLibrary::MineRead,
        .failing = [] { return Library().MineFailing(); },
        .subs = {QuizDef::Kinds.begin(), QuizDef::Kinds.end()},
        .subKey = "quiz.kind.",
        .card = [this](Node& place, const std::string& id) -> Box& { return Card(place, id); },
        .open = {this,
                 [this](const std::string& id) {
                   if (const auto quiz = QuizLibrary::FindMine(id)) Open(*quiz);
                 }},
        .duplicate = {this, [this](const std::string& id) { Duplicate(id).Forget(); }},
        .erase = &QuizzesSection::Erase,
        .menu = [](const std::string& id) -> LibraryBrowser::Menu {
          LibraryBrowser::Menu menu{QueltContextMenu::Item::Keyed("quiz.results.title", "timeline",
                                                                  Action<>([id] { QuizResults::Open(id); }))};
          if (QueltCreatorNet::Online()) {
            menu.insert(menu.begin(), QueltContextMenu::Item::Keyed("quiz.card.launch", "play_arrow",
                                                                    Action<>([id] { QuizLaunch::Open(id).Forget(); })));
          }
          return menu;
        }});
  }
  browser_->Build(page);
}

Box& QuizzesSection::Card(Node& place, const std::string& id) const {
  const auto known = QuizLibrary::FindMine(id);
  const QuizDef quiz = known ? *known : QuizDef();
  const KindLook look = LookOf(quiz.kind);
  Box& card = CreatorUI::Card(place, "Quiz_" + id, ColorRole::SurfaceRaised, 16, 14, 8);
  Box& top = CreatorUI::Row(card, "Top", 10, 38);
  Image& cover = CreatorUI::Dot(top, look.colour.WithAlpha(0.18f), 38, false);
  cover.node().name = "Cover";
  cover.pointerTarget = false;
  Image& icon = CreatorUI::Icon(cover, look.icon, 22);
  icon.SetColor(look.colour);
  icon.box().SetAnchors({0.5f, 0.5f}).SetAnchoredPosition({});
  icon.pointerTarget = false;
  CreatorUI::Label(top, KindKey(quiz.kind), TextRole::Caption, ColorRole::TextSecondary);
  Label& name = CreatorUI::Words(card, quiz.Name(), TextRole::BodyStrong);
  name.SetTags(false).SetWrap(true).SetOverflow(Overflow::Ellipsis).SetAlign(AlignX::Left, AlignY::Top);
  Factory::Size(name, -1, 44, 1);
  const int questions = quiz.QuestionCount();
  std::string line = QueltLoc::Plural("quiz.meta.questions", questions, {questions});
  if (const float points = quiz.TotalPoints(); quiz.IsGraded() && points > 0) {
    line += " · " + QueltLoc::Plural("quiz.map.points", Numbers::RoundToInt(points),
                                     {Numbers::Format(static_cast<double>(points), "0.#", UI::QueltNumbers::Shown())});
  }
  line += " · " + ::Text::Upper(::Text::Join(quiz.languages, ", "));
  CreatorUI::Words(card, line, TextRole::Caption, ColorRole::TextMuted);
  return card;
}

Task<> QuizzesSection::Duplicate(std::string id) {
  const auto quiz = QuizLibrary::FindMine(id);
  if (!quiz) co_return;
  const QuizLibrary::Store::Made made = co_await QuizLibrary::Duplicate(*quiz);
  if (!made.document) QueltToasts::ShowKey("quiz.createFailed", ToastKind::Error);
}

Task<bool> QuizzesSection::Erase(std::string id) {
  co_return NewDocument::Deleted("quiz", co_await Library().Delete(id));
}

// ---- a new one

void QuizzesSection::AskNew() {
  new_ = {.language = QueltLoc::Language() == "fr" ? "fr" : "en"};
  dialog_ = CreatorUI::MakeModal("QueltNewQuiz", "quiz.new.title", 640, 0, true, DialogOrder);
  const Action<> close(this, [this] { dialog_ = nullptr; });
  dialog_->Closing.Listen(close);
  Node& body = dialog_->body->node();
  Box& named = CreatorUI::Column(body, "Name", 8);
  CreatorUI::Label(named, "quiz.name", TextRole::BodySmall, ColorRole::TextSecondary);
  TextField& field = CreatorUI::Field(named, "quiz.name.placeholder", QueltLoc::Get("quiz.new.defaultName"), {});
  CreatorUI::Label(body, "quiz.kind", TextRole::BodySmall, ColorRole::TextSecondary);
  std::vector<std::string> keys;
  for (const std::string_view kind : QuizDef::Kinds) keys.push_back(KindKey(kind));
  CreatorUI::ChoiceGrid(body, "Kind", {keys.begin(), keys.end()}, 0, 2,
                        {this, [this](int chosen) {
                           new_.kind = QuizDef::Kinds[static_cast<size_t>(chosen)];
                           ShowKind();
                         }});
  new_.hint = CreatorUI::Column(body, "KindHint", 0).node();
  ShowKind();
  Factory::FillWidth(
      CreatorUI::Dropdown(CreatorUI::LabelledRow(body, "quiz.mainLanguage", 170, "quiz.mainLanguage.tip"),
                          {QueltLoc::Get("language.en"), QueltLoc::Get("language.fr")}, new_.language == "fr",
                          {this, [this](int chosen) { new_.language = chosen ? "fr" : "en"; }}));
  CreatorUI::SwitchRow(body, "quiz.otherLanguage", "quiz.otherLanguage.hint", new_.other,
                       {this, [this](bool on) { new_.other = on; }});
  NewDocument::AskName(*dialog_, field, "quiz", close,
                       {this, [this](const std::string& name) { Create(name).Forget(); }});
}

void QuizzesSection::ShowKind() {
  CreatorUI::Clear(*new_.hint);
  CreatorUI::Hint(*new_.hint, KindKey(new_.kind) + ".hint");
}

Task<> QuizzesSection::Create(std::string name) {
  const std::vector<std::string> others =
      new_.other ? std::vector<std::string>{new_.language == "fr" ? "en" : "fr"} : std::vector<std::string>();
  QuizDef blank = QuizLibrary::Blank(name, new_.kind, new_.language, others);
  const Own<CreatorModal> dialog = dialog_;
  const QuizLibrary::Store::Made made = co_await QuizLibrary::Create(std::move(blank));
  if (made.document) {
    if (dialog_ == dialog) dialog_ = nullptr;
    if (browser_) browser_->Reveal(made.document->id);
    Open(*made.document);
    co_return;
  }
  NewDocument::Refused(dialog_.Get(), "quiz", made.reply);
}

}  // namespace Quelt::Creator
