// Dialogues as documents: what is read and kept, pages of long texts, and the way from step to step.
#include "app/activity/lines/DialogueLibrary.h"
#include "app/activity/lines/DialoguePages.h"
#include "app/activity/lines/DialogueWalk.h"
#include "tests/support/app/SignedIn.h"

using namespace Quelt::Creator;

namespace {

// A text that can't be read fails the test here, yet the caller still gets a default document and
// can go on.
DialogueDef Read(std::string_view text) {
  Reading<DialogueDef> read = Record::Read<DialogueDef>(text);
  EXPECT_TRUE(read) << read.why;
  return std::move(read).OrDefault();
}

TEST(DialogueDocument, KeepsWhatIsMissingAtItsDefaults) {
  // Here layout and sound are empty lists where objects belong, questionType is a field kept as it
  // came, and data holds a nested null. The checks below follow each of them through reading and
  // writing.
  const DialogueDef bare = Read(R"({"settings": {"display": "subtitle"}, "layout": [],
      "nodes": [{"id": "n1", "sound": [], "questionType": "single", "data": {"a": [1, {"b": null}]}}],
      "links": [{"from": "n1", "port": null, "to": "n2"}]})");
  EXPECT_EQ(bare.settings.display, "subtitle");
  EXPECT_EQ(bare.settings.pageLetters, 120);
  EXPECT_EQ(bare.settings.defaultMode, "each_own");
  EXPECT_EQ(bare.languages, std::vector<std::string>{"en"});
  // Only a missing list of languages becomes English. One that is there but empty stays empty.
  EXPECT_TRUE(Read(R"({"languages": []})").languages.empty());
  EXPECT_EQ(bare.nodes[0].type, "line");
  EXPECT_EQ(bare.nodes[0].mood, "neutral");
  EXPECT_EQ(bare.Next("n1"), "n2");
  // A link without a port is the plain way on. Asking for port A doesn't fall back to it.
  EXPECT_EQ(bare.Next("n1", "A"), "");

  const Json kept = Record::ToTree(bare);
  // The empty list was read as an empty object and is written as one.
  EXPECT_EQ(kept["layout"], Json::object());
  EXPECT_EQ(kept["nodes"][0]["sound"], Json::object());
  EXPECT_EQ(kept["nodes"][0]["data"], ReadJson(R"({"a": [1, {"b": null}]})").OrDefault());
  EXPECT_EQ(kept["nodes"][0]["questionType"], "single");
  EXPECT_TRUE(kept["links"][0]["port"].is_null());
  // One pass brings a document into its final form, so reading and writing it once more must
  // change nothing.
  EXPECT_EQ(WriteJson(Record::ToTree(Read(WriteJson(kept)))), WriteJson(kept));
}

TEST(DialogueDocument, GivesIdsThatAreFree) {
  EXPECT_EQ(DialogueDef().NewNodeId(), "n1");
  // The gap at n2 is not filled: the new id lies past the highest one in use, whatever the order
  // of the nodes.
  EXPECT_EQ(Read(R"({"nodes": [{"id": "n1"}, {"id": "n4"}, {"id": "n3"}]})").NewNodeId(), "n5");
}

// Joins count copies with single spaces, so 22 times "four" makes 22 * 5 - 1 = 109 letters. The
// count must be at least 1, since a size_t of 0 would wrap round in the loop.
std::string Words(size_t count, std::string_view word) {
  std::string text(word);
  while (--count > 0) text += " " + std::string(word);
  return text;
}

TEST(DialoguePages, EndWhereOneTakesABreath) {
  const struct {
    const char* text;
    int letters;
    std::vector<std::string> pages;
  } cases[]{
      {"  \n ", 20, {}},
      {"Any text. Of any length.", 0, {"Any text. Of any length."}},
      {"I know J. Smith well. Do you know him?", 22, {"I know J. Smith well.", "Do you know him?"}},
      {"Ask for Mr. Green at once.", 12, {"Ask for Mr.", "Green at once."}},
      {"“Come in.” She waved at us.", 12, {"“Come in.”", "She waved at us."}},
      {"Vous venez ? Quelle bonne surprise !", 24, {"Vous venez ?", "Quelle bonne surprise !"}},
      {"First line\nsecond line", 12, {"First line", "second line"}},
      {"One two three, four five six; seven eight", 16, {"One two three,", "four five six;", "seven eight"}},
  };
  for (const auto& [text, letters, pages] : cases) EXPECT_EQ(DialoguePages::Split(text, letters), pages) << text;
  EXPECT_EQ(DialoguePages::Split(Words(26, "four") + "!", 120).size(), 1u) << "130 letters fit a page of 120";
  // These 419 letters hold no full stop at all, so the pages can only break between words and must
  // still keep to the limit.
  for (const std::string& page : DialoguePages::Split(Words(84, "four"))) EXPECT_LE(page.size(), 120u);
  // A short last page joins the one before it, unless both together are too much.
  const std::string sentence = Words(22, "four") + ".";  // 110 letters
  // Together that is 110 + 1 + 30 = 141 letters, which still pass as one page of 120. With eight
  // words it is 151, and the last page stands alone.
  EXPECT_EQ(DialoguePages::Split(sentence + " " + Words(6, "four") + ".").size(), 1u);
  EXPECT_EQ(DialoguePages::Split(sentence + " " + Words(8, "four") + ".").size(), 2u);
}

// Stands in for the world around a walk: it answers all conditions alike, writes down the actions
// and says how often a choice was offered. The callbacks hold this, so a Walker must not be copied
// or moved.
struct Walker {
  std::vector<std::string> done;
  std::map<std::string, int> offered;
  bool answer = true;
  DialogueWalk walk{.test = [this](const DialogueCondition&) { return answer; },
                    .act = [this](const DialogueAction& action) { done.push_back(action.name); },
                    .offered = [this](const std::string& choice) { return offered[choice]; }};
};

TEST(DialogueWalk, StopsWhereSomethingIsSaidOrChosen) {
  const DialogueDef dialogue = Read(R"({"nodes": [
      {"id": "do", "type": "action", "actions": [{"name": "bell"}, {"name": "door"}]},
      {"id": "if", "type": "condition", "condition": {}},
      {"id": "ask", "type": "choice", "replies": [{"id": "A", "when": "first_time"}, {"id": "B"},
                                                 {"id": "C", "when": "condition", "whenCondition": {}}]},
      {"id": "any", "type": "random", "variants": [{"speaker": "s1"}]},
      {"id": "once", "type": "choice", "replies": [{"id": "A", "when": "first_time"}]},
      {"id": "bye", "type": "end", "outcome": "won", "tone": "success"},
      {"id": "round", "type": "action", "actions": [{"name": "tick"}]}],
    "links": [{"from": "do", "to": "if"}, {"from": "if", "port": "yes", "to": "ask"},
              {"from": "if", "port": "no", "to": "any"}, {"from": "ask", "port": "B", "to": "bye"},
              {"from": "ask", "to": "do"}, {"from": "round", "to": "round"}]})");
  Walker here;
  // The walk runs both actions, takes the yes port of the condition and halts at ask, the first
  // node that needs a person. All three replies are open: nothing was offered before, and the
  // condition holds.
  DialogueStop stop = here.walk.Enter(dialogue, "do");
  EXPECT_EQ(here.done, (std::vector<std::string>{"bell", "door"}));
  ASSERT_EQ(stop.kind, DialogueStop::Choice);
  EXPECT_EQ(stop.replies.size(), 3u);
  // Reply A has no link of its own. The link from ask without a port leads to do, but it is not
  // used for a reply.
  EXPECT_EQ(here.walk.Leave(dialogue, *stop.node, "A").node, nullptr) << "only its own link leads on from a reply";
  stop = here.walk.Leave(dialogue, *stop.node, "B");
  EXPECT_EQ(stop.kind, DialogueStop::End);
  EXPECT_EQ(stop.outcome, "won");
  EXPECT_EQ(stop.tone, "success");

  here.answer = false;
  // Now A falls away because ask was offered once, and C because its condition fails. Only B is
  // left.
  here.offered = {{"ask", 1}, {"once", 1}};
  stop = here.walk.Enter(dialogue, "ask");
  ASSERT_EQ(stop.replies.size(), 1u);
  EXPECT_EQ(stop.replies[0]->id, "B");
  // Its single reply was for the first time, and no link leads out of the node, so the talk ends
  // instead of showing an empty choice.
  EXPECT_EQ(here.walk.Enter(dialogue, "once").kind, DialogueStop::End) << "nothing is left to choose";
  stop = here.walk.Enter(dialogue, "do");
  EXPECT_EQ(stop.kind, DialogueStop::Line);
  // With answer false the way leads through no to the random node, whose one variant makes the
  // result certain. The stop points into the dialogue itself, so the dialogue must outlive it.
  EXPECT_EQ(stop.line, &dialogue.Node("any")->variants[0]);

  // The walk from do has just rung the bell again, so the list has to be emptied before the ticks
  // are counted.
  here.done.clear();
  EXPECT_EQ(here.walk.Enter(dialogue, "round").kind, DialogueStop::End);
  EXPECT_EQ(here.done.size(), 101u) << "a circle without a word ends";
}

}  // namespace
