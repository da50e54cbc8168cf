/*
 * Gives the quizzes in the library their cards, their menu and the dialog for a new one. Boot
 * registers the section's tool, and Complete tells the browser which kinds to sort by and what a
 * card's menu offers. For a new quiz AskNew starts from fresh choices in new_, the controls of the
 * dialog change them, and Blank turns them into a quiz once a name is given.
 */
#include "app/activity/quizzes/studio/QuizzesSection.h"

#include "app/activity/quizzes/QuizLaunch.h"
#include "app/activity/quizzes/results/QuizResults.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/panels/FieldName.h"
#include "app/making/panels/ListMakers.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "app/room/RoomTool.h"
#include "base/Text.h"
#include "engine/interface/controls/DropDown.h"
#include "engine/interface/controls/TextField.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

struct KindLook {
  const char* icon;
  Color colour;
};
KindLook LookOf(std::string_view kind) {
  if (kind == QuizDef::Practice) return {"edit_note", CreatorUI::C(ColorRole::Success)};
  if (kind == QuizDef::Poll) return {"bar_chart", {0.98f, 0.75f, 0.14f, 1}};
  if (kind == QuizDef::Survey) return {"assignment", {0.65f, 0.55f, 0.98f, 1}};
  // A kind that is not named above gets this look, so a card has an icon and a colour in any case.
  return {"quiz", CreatorUI::C(ColorRole::Accent)};
}

std::string KindKey(std::string_view kind) { return "quiz.kind." + std::string(kind); }

}  // namespace

void QuizzesSection::Boot() {
  StudioSection::Boot();
  ListMakers::Add(Current().Id(), {"quizzes", "quiz_questions"});
  // The function asks for Current() and its count whenever it is called, so the tool does not hold
  // on to a number from the start.
  QueltLibrary::AddTool(Current(), RoomTool::Group::Activities, 1, [] { return Current().CountHere(); });
}

void QuizzesSection::Complete(LibraryBrowser::Setup& setup) {
  setup.subs = {QuizDef::Kinds.begin(), QuizDef::Kinds.end()};
  // This prefix and the kinds together must give the same keys as KindKey, or the browser and the
  // cards would name a kind differently.
  setup.subKey = "quiz.kind.";
  setup.menu = [](const std::string& id) -> LibraryBrowser::Menu {
    LibraryBrowser::Menu menu{
        QueltContextMenu::Item::Keyed("quiz.results.title", "timeline", Action<>([id] { QuizResults::Open(id); }))};
    // The connection is asked for when the menu is made, not when the section is set up. Offline
    // the results are the one entry; online the launch is put before them.
    if (QueltCreatorNet::Online()) {
      menu.insert(menu.begin(), QueltContextMenu::Item::Keyed("quiz.card.launch", "play_arrow",
                                                              Action<>([id] { QuizLaunch::Open(id).Forget(); })));
    }
    return menu;
  };
}

Box& QuizzesSection::Card(Node& place, const QuizDef& quiz) const {
  const KindLook look = LookOf(quiz.kind);
  Box& card = CreatorUI::Card(place, "Quiz_" + quiz.id, ColorRole::SurfaceRaised, 16, 14, 8);
  Box& top = CreatorUI::Row(card, "Top", 10, 38);
  Image& cover = CreatorUI::Dot(top, look.colour.WithAlpha(0.18f), 38, false);
  cover.node().name = "Cover";
  // The cover and the icon are mere decoration, so neither takes the pointer from the card on
  // which they lie.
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
  // Points are left out for a quiz that is not graded or has none yet, so that the line does not
  // speak of zero points.
  if (const float points = quiz.TotalPoints(); quiz.IsGraded() && points > 0) {
    // The rounded number chooses between singular and plural, while the text shows the real one:
    // 7.4 points take the form for 7 and are written as 7.4.
    line += " · " + QueltLoc::Plural("quiz.map.points", Numbers::RoundToInt(points),
                                     {UI::QueltNumbers::Say(static_cast<double>(points), "0.#")});
  }
  // For {"en", "fr"} the line ends in "EN, FR".
  line += " · " + ::Text::Upper(::Text::Join(quiz.languages, ", "));
  CreatorUI::Words(card, line, TextRole::Caption, ColorRole::TextMuted).SetWrap(false).SetOverflow(Overflow::Ellipsis);
  return card;
}

// ---- a new one

void QuizzesSection::AskNew() {
  // Assigning the whole of new_ drops the choices of an earlier dialog. The language follows the
  // interface if that is French and is English otherwise.
  new_ = {.language = QueltLoc::Language() == "fr" ? "fr" : "en"};
  TextField& name = StartDialog("QueltNewQuiz", 640);
  Node& body = dialog_->body->node();
  FieldName(body, "quiz.kind");
  std::vector<std::string> keys;
  // The grid reports a place, which is then looked up in Kinds, so the keys have to stand in the
  // same order as the kinds.
  for (const std::string_view kind : QuizDef::Kinds) keys.push_back(KindKey(kind));
  CreatorUI::ChoiceGrid(body, "Kind", {keys.begin(), keys.end()}, 0, 2,
                        {this, [this](int chosen) {
                           new_.kind = QuizDef::Kinds[static_cast<size_t>(chosen)];
                           ShowKind();
                         }});
  // ShowKind dereferences this node, so it must be set before the first call below. As the hint
  // has a column of its own, another kind can replace it without building the dialog again.
  new_.hint = CreatorUI::Column(body, "KindHint", 0).node();
  ShowKind();
  Factory::FillWidth(
      CreatorUI::Dropdown(CreatorUI::LabelledRow(body, "quiz.mainLanguage", 170, "quiz.mainLanguage.tip"),
                          {QueltLoc::Get("language.en"), QueltLoc::Get("language.fr")}, new_.language == "fr",
                          {this, [this](int chosen) { new_.language = chosen ? "fr" : "en"; }}));
  CreatorUI::SwitchRow(body, "quiz.otherLanguage", "quiz.otherLanguage.hint", new_.other,
                       {this, [this](bool on) { new_.other = on; }});
  // Blank runs when the dialog is confirmed and reads new_ at that moment, so it takes in the last
  // choice of kind and languages.
  EndDialog(name, {this, [this](const std::string& named) { Create(Blank(named)).Forget(); }});
}

void QuizzesSection::ShowKind() {
  // Without this the hint of each kind that was chosen would pile up under the last one.
  CreatorUI::Clear(*new_.hint);
  CreatorUI::Hint(*new_.hint, KindKey(new_.kind) + ".hint");
}

QuizDef QuizzesSection::Blank(const std::string& name) const {
  // The second language is worked out here and not when the switch is turned, so it stays right if
  // the main one is changed afterwards. French with the switch on gives {"en"}; with it off the
  // list is empty.
  const std::vector<std::string> others =
      new_.other ? std::vector<std::string>{new_.language == "fr" ? "en" : "fr"} : std::vector<std::string>();
  return QuizLibrary::Blank(name, new_.kind, new_.language, others);
}

}  // namespace Quelt::Creator
