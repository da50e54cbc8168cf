#include "agent/QuizCorner.h"

#include <cmath>
#include <cstdio>
#include <numbers>

namespace {

constexpr const char* Label = "Quiz corner";

Json Both(const char* english, const char* french) { return {{"en", english}, {"fr", french}}; }

Json Choice(const char* id, const Json& text, bool right = false) {
  return {{"id", id}, {"text", text}, {"right", right}};
}

Json Question(const char* id, const char* type, const Json& text, const Json& data) {
  return {{"id", id},    {"section", "s1"}, {"type", type}, {"text", text}, {"options", {{"timeSec", 30}}},
          {"data", data}};
}

Json Block(const char* id, const char* type, const Json& arguments) {
  return {{"guid", id},    {"type", type},    {"arguments", arguments},
          {"comment", ""}, {"locked", false}, {"body", Json::array()}};
}

}  // namespace

Json QuizCorner::Status() const {
  try {
    return agent_.Use("status");
  } catch (const std::exception& why) {
    throw std::runtime_error(
        "The quiz corner needs a space that is open in Quelt: sign in there as mila, open a space of her own, and call "
        "this again. (With QUELT_AGENT_KEY: as whoever made the key.)\nThe service says: " +
        std::string(why.what()));
  }
}

void QuizCorner::Build() {
  FindSpot();
  const std::string quiz = WriteQuiz();
  Furnish();
  WriteScript(quiz);
  std::printf("The quiz corner stands before you: click the yellow button.\n");
}

void QuizCorner::FindSpot() {
  const Json status = Status(), &me = PartOf(status, "me"), &place = PartOf(me, "pos");
  if (!place.is_array() || place.size() != 3)
    throw std::runtime_error("The scene is still opening. Try again in a moment.");
  x_ = place[0];
  y_ = place[1];
  z_ = place[2];
  facing_ = NumberOf(me, "facing");
  std::printf("In \"%s\"\n", TextOf(status, "title").c_str());
}

Json QuizCorner::At(double right, double up, double ahead) const {
  const double turn = facing_ * std::numbers::pi / 180;
  return {x_ + ahead * std::sin(turn) + right * std::cos(turn), y_ + up,
          z_ + ahead * std::cos(turn) - right * std::sin(turn)};
}

std::string QuizCorner::Model(const char* name) {
  const Json found = agent_.Use("models", {{"search", name}});
  for (const Json& model : PartOf(found, "models")) {
    if (TextOf(model, "name") == name) return TextOf(model, "id");
  }
  throw std::runtime_error(std::string("The catalogue has no \"") + name + "\".");
}

std::string QuizCorner::WriteQuiz() {
  const Json title = Both("Three quick questions", "Trois petites questions");
  const Json items{Question("q1", "single", Both("Which planet is the largest?", "Quelle planète est la plus grande ?"),
                            {{"choices",
                              {Choice("a", Both("Jupiter", "Jupiter"), true), Choice("b", Both("Saturn", "Saturne")),
                               Choice("c", Both("Earth", "La Terre"))}}}),
                   Question("q2", "truefalse", Both("Sound travels through empty space.", "Le son traverse le vide."),
                            {{"answer", false}}),
                   Question("q3", "number", Both("How many legs has a spider?", "Combien de pattes a une araignée ?"),
                            {{"value", 8}, {"margin", 0}})};
  const Json content{{"v", 1},
                     {"kind", "graded"},
                     {"title", title},
                     {"languages", {"en", "fr"}},
                     {"mainLanguage", "en"},
                     {"sections", {{{"id", "s1"}, {"title", Both("Questions", "Questions")}}}},
                     {"items", items}};
  return agent_.Use("library", {{"kind", "quizzes"},
                                {"title", title},
                                {"sub", "graded"},
                                {"tags", {"lang:en", "lang:fr", "questions:3"}},
                                {"content", content},
                                {"label", Label}})["id"];
}

void QuizCorner::Furnish() {
  const double back = facing_ + 180;  // towards her
  const Json turned{0, back, 0}, ahead{0, facing_, 0};
  const std::string chair = Model("Armchair");
  // A board that stands on the floor, with the button beside what it says.
  const Json things{
      {{"shape", "cube"},
       {"name", "Quiz board"},
       {"color", "#22343C"},
       {"pos", At(0, 1, 4)},
       {"rot", turned},
       {"scale", {2.6, 2, 0.06}}},
      {{"text", "Quiz corner"}, {"size", 3}, {"color", "#F5C542"}, {"pos", At(0, 1.62, 3.95)}, {"rot", ahead}},
      {{"text", "Three quick questions"}, {"size", 1.3}, {"pos", At(-0.25, 1.2, 3.95)}, {"rot", ahead}},
      {{"shape", "sphere"},
       {"name", "Start the quiz"},
       {"color", "#F5C542"},
       {"pos", At(0.85, 1.2, 3.92)},
       {"scale", {0.2, 0.2, 0.2}}},
      {{"model", chair}, {"pos", At(-1.7, 0, 2.8)}, {"rot", {0, facing_ - 30, 0}}},
      {{"model", chair}, {"pos", At(1.7, 0, 2.8)}, {"rot", {0, facing_ + 30, 0}}}};
  const Json placed = agent_.Use("spawn", {{"things", things}, {"label", Label}});
  const Json& done = PartOf(placed, "done");
  for (const Json& one : PartOf(placed, "refused")) std::fprintf(stderr, "%s\n", TextOf(one, "why").c_str());
  if (done.size() != things.size()) throw std::runtime_error("Not everything could be placed.");
  button_ = done[3];
  std::printf("%zu things placed\n", done.size());
}

void QuizCorner::WriteScript(const std::string& quiz) {
  Json click = Block("b1", "trigger_selection_on_mouse", {{"action", "Click"}, {"target", button_}});
  click.update({{"x", 120}, {"y", -120}});
  click["body"].push_back(
      {{"branch",
        {Block(
            "b2", "quiz_start",
            {{"quiz", quiz}, {"audience", "User who triggered event"}, {"pacing", "self"}, {"wait", "Don't wait"}})}}});
  agent_.Use("page",
             {{"name", Label}, {"run", true}, {"label", Label}, {"doc", {{"autoStart", true}, {"roots", {click}}}}});
}
