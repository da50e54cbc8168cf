/*
 * Lets one question of a chosen type be edited and then answered, graded and counted beside its
 * editor. Choosing a type drops the quiz; Build then loads a new one and fills the editor. Edits
 * end in Edited, which forgets the round and its answers, while an answer is stored by Answered.
 * Both only call Wake, and OnFrame then redraws the card and the results from quiz_, play_ and
 * answers_.
 */
#include "app/activity/questions/QuestionEditor.h"
#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/questions/QuizLook.h"
#include "app/gallery/Pages.h"
#include "app/gallery/Specimens.h"
#include "app/interface/kit/LocalizedText.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/widgets/QueltEffects.h"
#include "app/interface/widgets/QueltPanelParts.h"
#include "base/data/Assets.h"
#include "engine/interface/controls/DropDown.h"
#include "engine/interface/controls/TextField.h"

namespace Quelt::UI::Pages {

using namespace Quelt::Creator;
using Factory = QueltUIFactory;

namespace {

constexpr std::string_view QuestionId = "q1";

// A question of each type: written on the left, answered on the right, graded and counted below.
class Workbench final : public Component {
 public:
  Ref<Node> editor, card, results;

  void OnStart() override {
    // A change of language rebuilds the editor but keeps quiz_, so what was written survives; only
    // the round and its answers start anew.
    QueltLoc::Changed().Listen(this, &Workbench::Build);
    Build();
  }
  void Choose(int type) {
    chosen_ = type;
    // Without a quiz, Build calls Load, which makes a question of the new type.
    quiz_ = nullptr;
    Build();
  }
  void OnFrame() override {
    Rest();
    ShowQuestion();
  }

 private:
  // chosen_ is an index into All(), and the dropdown lists its names in that same order, so the
  // picked position needs no translation.
  const IQuestionType& Type() const { return *QuestionTypes::All()[static_cast<size_t>(chosen_)]; }

  void Build() {
    if (!quiz_) Load();
    CreatorUI::Clear(*editor);
    QuizItem& item = *quiz_->Item(QuestionId);
    std::vector<std::string> names;
    for (const Own<IQuestionType>& type : QuestionTypes::All()) names.push_back(QueltLoc::Get(type->NameKey()));
    CreatorUI::Dropdown(*editor, names, chosen_, {this, &Workbench::Choose}).node().name = "Type";
    CreatorUI::Hint(*editor, Type().DescriptionKey());
    const std::string language = QueltLoc::Language();
    // The language is captured by value: typed words go to the language this field was built for.
    // The item is looked up at each edit instead of keeping the reference from above.
    auto write = [this, language](const std::string& typed) {
      quiz_->Item(QuestionId)->text.Set(language, typed);
      Edited();
    };
    TextField& words = CreatorUI::Field(*editor, "gallery.questions.text", item.text.In(language), {this, write});
    words.node().name = "QuestionText";
    QuestionEditor::Make(*editor, quiz_, std::string(QuestionId), language, {this, &Workbench::Edited});
    Edited();
  }

  // Each type comes with a question to begin with.
  void Load() {
    quiz_ = std::make_shared<QuizDef>();
    quiz_->languages = {"en", "fr"};
    // A type that the quiz's first kind does not offer gets a survey instead.
    if (!Type().OfferedIn(quiz_->kind)) quiz_->kind = QuizDef::Survey;
    QuizItem item;
    if (auto text = Assets::Read("questions/" + std::string(Type().Id()) + ".json"))
      item = Record::Read<QuizItem>(*text).OrDefault();
    // Id and type are set after reading, whatever the file says, because the rest of the class
    // finds the item by QuestionId and dereferences it unchecked.
    item.id = QuestionId;
    item.type = Type().Id();
    // Only an item without data gets the type's default, as when there is no file for it.
    if (item.data.empty()) item.data = Type().CreateDefault(QueltLoc::Language());
    quiz_->items.push_back(std::move(item));
  }

  void Edited() {
    // Answers belong to the question as it was when they were given. After an edit they would
    // distort the chart, so they go together with the round.
    play_ = nullptr;
    answers_.clear();
    Wake();
  }

  void ShowQuestion() {
    CreatorUI::Clear(*card);
    CreatorUI::Clear(*results);
    const QuizItem& item = *quiz_->Item(QuestionId);
    CreatorUI::Words(*card, QuestionTypes::Say(item.text, QueltLoc::Language()), TextRole::Subheading).SetWrap(true);
    CreatorUI::List list = CreatorUI::Scroll(*card, "List");
    list.content.node().Get<ColumnLayout>()->SetSpacing(QuizLook::Gap).SetPadding({0, 0, 0, 8});
    QuizAnswersFit::On(list.view);
    // The page scrolls instead: all answers stay in sight when their chart comes below them.
    if (auto* fit = card->Above<QueltNestedFit>()) DestroyNow(*fit);
    Box& footer = CreatorUI::Row(*card, "Footer", 12, 56);
    ::Label& hint = CreatorUI::Words(footer, "", TextRole::BodySmall, ColorRole::TextSecondary);
    Factory::Size(hint, -1, -1, 1);
    // The context outlives a redraw. After an answer the same one comes back with given and reveal
    // set, and only an edit or the button "Again" makes a new one.
    if (!play_) {
      play_ = Make<QuizPlayContext>();
      play_->item = QuizItem(item);
      play_->shuffle = true;
      play_->Answer = {this, &Workbench::Answered};
    }
    // The list has just been made, so the layout must be worked out before its width is read.
    Layout::Update();
    play_->width = list.content.width();
    // Footer and hint are new nodes after each Clear, so a kept context has to be pointed at them
    // again before BuildPlayer.
    play_->footer = footer.node();
    play_->hint = hint;
    Type().BuildPlayer(list.content, *play_);
    if (!play_->reveal) {
      // A question that cannot be answered would never reach reveal; this button is its way on to
      // a new round.
      if (!Type().CanBeAnswered(item)) AddAgain(footer, "gallery.questions.goOn");
      return;
    }
    AddAgain(footer, "gallery.questions.again");
    ShowGrade();
    CreatorUI::Overline(*results, "gallery.questions.chart");
    // The total is at least 1, even if Answered counts none of the answers.
    QuestionTypes::Bars(*results, Type().Summary(item, answers_, QueltLoc::Language()),
                        std::max(QuestionTypes::Answered(answers_), 1));
  }

  void AddAgain(Node& footer, std::string_view key) {
    CreatorUI::Button(footer, key, ButtonVariant::Primary, "",
                      {this,
                       [this] {
                         // answers_ stays, so the chart grows with each round: three rounds give
                         // it three answers.
                         play_ = nullptr;
                         Wake();
                       }})
        .node()
        .name = "Again";
  }

  void ShowGrade() {
    // The order of cases matters. A type without grades gets thanks whatever its fraction is, and
    // a right answer is told before a partial one. A fraction of 0.5 is partly right and shows its
    // share, while 0.0005 counts as wrong.
    const QuizGrade grade = Type().Grade(play_->item, play_->given);
    const std::string share = QueltNumbers::Percent(grade.fraction);
    ::Label& label =
        !Type().Graded() ? CreatorUI::Label(*results, "quiz.play.thanks", TextRole::Subheading)
        : grade.right    ? CreatorUI::Label(*results, "quiz.play.right", TextRole::Subheading, ColorRole::Success)
        : grade.fraction > 0.001f
            ? CreatorUI::Label(*results, "quiz.play.partlyShare", TextRole::Subheading, ColorRole::Warning, {share})
            : CreatorUI::Label(*results, "quiz.play.wrong", TextRole::Subheading, ColorRole::Danger);
    label.node().name = "Grade";
    if (Type().Graded() && grade.right) QueltPop::On(label, 0.12f);
    // Only types that implement IShowsRight can put the right answer into words, and it is shown
    // only after a graded answer that was not fully right.
    const auto* shows = dynamic_cast<const IShowsRight*>(&Type());
    if (!shows || !Type().Graded() || grade.right) return;
    const std::string right = shows->RightWords(play_->item, QueltLoc::Language());
    if (!right.empty()) CreatorUI::Words(*results, right).SetWrap(true);
  }

  void Answered(const Json& answer) {
    // One answer counts for each round; a second would be added to the chart again.
    if (play_->reveal) return;
    play_->given = answer;
    play_->reveal = play_->showRight = true;
    answers_.push_back(answer);
    Wake();
  }

  int chosen_ = 0;
  // Handed to QuestionEditor too, so both work on the same quiz.
  std::shared_ptr<QuizDef> quiz_;
  Own<QuizPlayContext> play_;
  // Those of all rounds since the last edit.
  std::vector<Json> answers_;
};

}  // namespace

void Questions(Node& sheet) {
  Node& bench = Specimens::Columns(sheet);
  bench.name = "Workbench";
  auto part = [](Node& parent, const char* name) -> Node& {
    Image& plate = Factory::Panel(parent, name, ColorRole::Surface, 16);
    Factory::Column(plate, 12, {24, 24, 24, 24});
    return plate;
  };
  Node& editor = part(bench, "Editor");
  // The editor keeps its 480, and the right column takes the remaining width.
  Factory::Size(editor, 480, -1, 0);
  Node& right = Specimens::Column(bench, -1, 20);
  Node& card = part(right, "Card");
  card.Add<QueltPaper>([](QueltPaper& paper) { paper.window = true; });  // as learners see it
  card.Get<QueltThemedImage>()->SetRole(ColorRole::Background);
  Node& results = Specimens::Column(right);
  // The nodes are set in the callback because OnStart already builds into them.
  bench.Add<Workbench>([&](Workbench& made) {
    made.editor = editor;
    made.card = card;
    made.results = results;
  });
}

}  // namespace Quelt::UI::Pages
