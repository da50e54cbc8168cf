// Writing dialogues: what happens to steps and links, and the studio with the keyboard alone.
#include "app/activity/dialogues/QueltDialogues.h"
#include "app/activity/dialogues/studio/DialogueChecks.h"
#include "app/activity/dialogues/studio/DialogueKinds.h"
#include "app/activity/dialogues/studio/DialogueScriptRows.h"
#include "app/activity/dialogues/studio/DialogueSteps.h"
#include "app/activity/dialogues/studio/DialogueWording.h"
#include "app/activity/dialogues/studio/DialoguesSection.h"
#include "app/activity/voices/VoiceHost.h"
#include "app/interface/screen/VisualArea.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/people/voice/QueltMicrophone.h"
#include "engine/interface/canvas/Canvas.h"
#include "engine/interface/canvas/Quiet.h"
#include "engine/interface/controls/TextField.h"
#include "engine/scene/Screen.h"
#include "engine/sound/Microphone.h"
#include "tests/support/app/AsPhone.h"
#include "tests/support/app/SignedIn.h"

using namespace Quelt::Creator;

namespace {

// "n1>n2 n2/A>n3": the links, with their ports.
std::string Links(const DialogueDef& dialogue) {
  std::string all;
  // The links come out in the order they are stored, so the expected strings fix that order as
  // well.
  for (const DialogueLink& link : dialogue.links)
    all += (all.empty() ? "" : " ") + link.from + (link.port.empty() ? "" : "/" + link.port) + ">" + link.to;
  return all;
}

// Builds a dialogue from pairs of id and type and starts it at the first. A choice gets the
// replies A and B, the ports that the tests link from. The links are taken as given, not checked
// against the nodes.
DialogueDef Linked(std::vector<std::pair<std::string, const char*>> nodes, std::vector<DialogueLink> links) {
  DialogueDef dialogue;
  for (auto& [id, type] : nodes) {
    DialogueNode& node = dialogue.nodes.emplace_back();
    node.id = id;
    node.type = type;
    if (node.type == DialogueNode::Choice) {
      node.replies.resize(2);
      node.replies[0].id = "A";
      node.replies[1].id = "B";
    }
  }
  dialogue.start = nodes.empty() ? "" : nodes[0].first;
  dialogue.links = std::move(links);
  return dialogue;
}

TEST(DialogueSteps, GoBetweenWhatWasLinked) {
  DialogueDef dialogue =
      Linked({{"n1", "line"}, {"n2", "choice"}, {"n3", "end"}}, {{"n1", "", "n2"}, {"n2", "A", "n3"}});
  DialogueSteps steps(dialogue);
  // n4 comes between n2/A and n3: the exit now leads to n4, and n4 takes over the old target.
  EXPECT_EQ(steps.Insert("line", {"n2", "A"}), "n4");
  EXPECT_EQ(Links(dialogue), "n1>n2 n2/A>n4 n4>n3");
  // The third argument names the step that gives way. n1 goes with its link, n5 leads through its
  // port yes to what n1 led to, and the start moves along.
  EXPECT_EQ(steps.Insert("condition", {"n1"}, "n1"), "n5") << "in place of the first line";
  EXPECT_EQ(Links(dialogue), "n2/A>n4 n4>n3 n5/yes>n2");
  EXPECT_EQ(dialogue.start, "n5");
  EXPECT_EQ(steps.Insert("end", {"n4"}), "n6") << "nothing can follow an end";
  EXPECT_EQ(Links(dialogue), "n2/A>n4 n5/yes>n2 n4>n6");
  // CloseGap joins what led to a step with what followed it, so n2/A now reaches n6. Remove,
  // further down, joins nothing: the link to n6 simply goes.
  steps.CloseGap("n4");
  EXPECT_EQ(Links(dialogue), "n2/A>n6 n5/yes>n2");
  steps.CloseGap("n5");
  EXPECT_EQ(dialogue.start, "n2") << "the first step that is left";
  steps.Remove("n6");
  EXPECT_EQ(Links(dialogue), "");
}

TEST(DialogueSteps, FollowTheChosenOneWhereTheTalkWouldEnd) {
  // Each case starts from n1>n3 and n2>n1, where only n3 is an end. A new step slips in after its
  // neighbour only if that one leads to an end, and a new choice leads there with both replies.
  // The links stay as they are for a new end, for a neighbour that goes on to a line, and for one
  // that is an end itself.
  const struct {
    const char *type, *beside, *links;
  } cases[]{{"choice", "n1", "n2>n1 n1>n4 n4/A>n3 n4/B>n3"},
            {"line", "n1", "n2>n1 n1>n4 n4>n3"},
            {"end", "n1", "n1>n3 n2>n1"},
            {"line", "n2", "n1>n3 n2>n1"},
            {"line", "n3", "n1>n3 n2>n1"}};
  for (const auto& [type, beside, links] : cases) {
    DialogueDef dialogue =
        Linked({{"n1", "line"}, {"n2", "line"}, {"n3", "end"}}, {{"n1", "", "n3"}, {"n2", "", "n1"}});
    DialogueSteps(dialogue).Add(type, {}, beside, {});
    EXPECT_EQ(Links(dialogue), links) << type << " beside " << beside;
  }
}

TEST(DialogueSteps, AnswerOneReplyAfterTheOther) {
  DialogueDef dialogue = Linked({{"n1", "choice"}, {"n2", "end"}}, {{"n1", "A", "n2"}, {"n1", "B", "n2"}});
  DialogueSteps steps(dialogue);
  // Both replies lead straight to the end, so neither has an answer yet. Each Add serves the first
  // reply still in that state: A gets n3, then B gets n4, and the third line stays unlinked.
  steps.Add("line", {}, "n1", {});
  EXPECT_EQ(Links(dialogue), "n1/B>n2 n1/A>n3 n3>n2");
  steps.Add("line", {}, "n1", {});
  EXPECT_EQ(Links(dialogue), "n1/A>n3 n3>n2 n1/B>n4 n4>n2");
  steps.Add("line", {}, "n1", {});
  EXPECT_EQ(Links(dialogue), "n1/A>n3 n3>n2 n1/B>n4 n4>n2") << "both have their answers";
}

TEST(DialogueSteps, LinkEachExitOnce) {
  DialogueDef dialogue = Linked({{"n1", "line"}, {"n2", "line"}, {"n3", "line"}}, {});
  DialogueSteps steps(dialogue);
  // The cases build on one another, each starting from the links the last one left. An exit holds
  // one link, so n1>n3 replaces n1>n2; a step can't lead to itself; an empty target cuts the link.
  // __start stands for the entry: linking it moves dialogue.start without adding a link, and an
  // empty target is refused there, so n2 remains.
  const struct {
    const char *from, *port, *to;
    bool changes;
    const char* links;
  } cases[]{
      {"n1", "", "n2", true, "n1>n2"},      {"n1", "", "n3", true, "n1>n3"}, {"n1", "", "n1", false, "n1>n3"},
      {"n1", "", "n3", false, "n1>n3"},     {"n1", "", "", true, ""},        {"__start", "__start", "n2", true, ""},
      {"__start", "__start", "", false, ""}};
  for (const auto& [from, port, to, changes, links] : cases) {
    EXPECT_EQ(steps.Link(from, port, to), changes) << from << to;
    EXPECT_EQ(Links(dialogue), links);
  }
  EXPECT_EQ(dialogue.start, "n2");
  // A circle of two: what closes the gap doesn't lead to itself.
  dialogue.links = {{"n1", "", "n2"}, {"n2", "", "n1"}};
  steps.CloseGap("n2");
  EXPECT_EQ(Links(dialogue), "");
}

TEST(DialogueSteps, GiveRepliesTheirLetters) {
  DialogueDef dialogue = Linked({{"n1", "choice"}}, {{"n1", "B", "n1"}});
  DialogueSteps steps(dialogue);
  // A and B come with the choice. Once B is removed three replies are left, yet the next letter is
  // E: neither the freed B nor a letter in use is given out. Removing a reply takes its link
  // along. An empty string says that no more fit.
  EXPECT_EQ(steps.AddReply("n1"), "C");
  EXPECT_EQ(steps.AddReply("n1"), "D");
  EXPECT_TRUE(steps.RemoveReply("n1", "B"));
  EXPECT_EQ(Links(dialogue), "");
  EXPECT_EQ(steps.AddReply("n1"), "E") << "D is taken";
  for (const char* letter : {"F", "G", ""}) EXPECT_EQ(steps.AddReply("n1"), letter) << "six at most";
  for (const char* letter : {"A", "C", "D", "E"}) EXPECT_TRUE(steps.RemoveReply("n1", letter));
  EXPECT_FALSE(steps.RemoveReply("n1", "F")) << "two at least";
}

TEST(DialogueSteps, LetVoicesTakeTurns) {
  DialogueDef dialogue = Linked({{"n1", "line"}, {"n2", "choice"}}, {});
  dialogue.speakers = {{"you", "player"}, {"s1", "character"}, {"s2", "narrator"}, {"s3", "character"}};
  dialogue.nodes[0].speaker = "s1";
  DialogueSteps steps(dialogue);
  // s1 speaks n1 and is passed over, gone is no speaker of this dialogue, so s3 is next in the
  // list.
  EXPECT_EQ(steps.NextSpeaker({"n1"}, {"s1", "gone", "s3", "s2"}), "s3");
  // With nobody else in the list, one of the dialogue's own speakers is taken: you is the player,
  // s1 has just spoken, s2 remains.
  EXPECT_EQ(steps.NextSpeaker({"n1"}, {"s1"}), "s2") << "rather than the player";
  EXPECT_EQ(steps.NextSpeaker({"n2", "A"}, {"s3"}), "s1") << "after a reply a character speaks";
}

TEST(DialogueScriptRows, ReadLikeAPlay) {
  DialogueDef dialogue = Linked({{"n1", "line"},
                                 {"n2", "choice"},
                                 {"n3", "line"},
                                 {"n4", "condition"},
                                 {"n5", "end"},
                                 {"n6", "line"},
                                 {"n7", "line"}},
                                {{"n1", "", "n2"},
                                 {"n2", "A", "n3"},
                                 {"n3", "", "n1"},
                                 {"n2", "B", "n4"},
                                 {"n4", "yes", "n5"},
                                 {"n6", "", "n7"},
                                 {"n7", "", "n6"}});
  std::string rows;
  // A row is written as its depth and key. The script walks from the start and writes a step out
  // once; a link back to it becomes a jump, such as n3|>n1. Replies and branches go one deeper,
  // what follows them one more, and an exit without a target shows as open. n6 and n7 lead only to
  // each other, so they come last, under the heading for unreached steps.
  for (const ScriptRow& row : ScriptRow::Of(dialogue)) rows += std::to_string(row.depth) + row.Key() + " ";
  EXPECT_EQ(rows,
            "0n1 0n2|step 1n2/A 2n3 2n3|>n1 1n2/B 2n4|step 3n4|yes 4n5|end 3n4|no 4n4|no|open "
            "0dialogues.script.unreached 0n6 0n7 0n7|>n6 ");
  dialogue.start = "gone";
  EXPECT_TRUE(ScriptRow::Of(dialogue).empty());
}

TEST(DialogueChecks, SayWhatIsMissingAndWhere) {
  DialogueDef dialogue = Linked({{"n1", "line"}, {"n2", "choice"}, {"n3", "line"}}, {{"n1", "", "n2"}});
  dialogue.languages = {"en", "fr"};
  dialogue.nodes[0].text.Set("en", "Hello");
  dialogue.nodes[0].sound["en"] = "https://x/hello.wav";
  // Only the replies have French and only n1 has English. In English that leaves the two replies
  // and n3 without words, in French n1 and n3.
  for (DialogueReply& reply : dialogue.nodes[1].replies) reply.text.Set("fr", "Oui");
  EXPECT_EQ(DialogueCheck::Dangling(dialogue), (std::vector<std::string>{"n2", "n3"}));
  EXPECT_EQ(DialogueCheck::Unreached(dialogue), std::vector<std::string>{"n3"});
  EXPECT_EQ(DialogueCheck::Missing(dialogue, "en"), 3) << "two replies and a line";
  EXPECT_EQ(DialogueCheck::Missing(dialogue, "fr"), 2);
  std::string found;
  // Writes each check as a mark, its step and its language: + for passed, ? for failed but
  // optional, - for failed. The order of the checks is compared too, and a step can appear more
  // than once, as n1 does for French.
  for (const DialogueCheck& check : DialogueCheck::Of(dialogue))
    found += (check.passed ? "+" : check.isOptional ? "?" : "-") + check.step + check.language + " ";
  EXPECT_EQ(found, "-n2 -n2en ?n3en -n1fr ?n1fr -n3 ") << "one line has no words at all";
  EXPECT_TRUE(DialogueCheck::Of(DialogueDef())[0].passed);
}

TEST(DialogueWording, SaysWhenAnyOutcomeWillDo) {
  Stage stage(StartQuelt);
  DialogueDef dialogue;
  dialogue.title = LocText("Complaint");
  DialogueCondition condition;
  condition.kind = DialogueCondition::Outcome;
  const std::string any = DialogueWording::Describe(dialogue, condition);
  EXPECT_EQ(any, Quelt::UI::QueltLoc::Get("dialogues.condition.says.anyOutcome", {"Complaint"}));
  EXPECT_EQ(any.find('?'), any.npos);
}

TEST(DialogueWording, MakesNamesForScripts) {
  // Outer spaces go, letters become small, even Ç, and signs between words turn into one
  // underscore each: the space, dash and space before Now give three. Signs at the end are
  // dropped, so ?! leaves nothing.
  const std::pair<const char*, std::string> cases[]{{"  Door Opened - Now!", "door_opened___now"},
                                                    {"Ça va", "ça_va"},
                                                    {"?!", ""},
                                                    {"0123456789012345678901234567890123456789abc", std::string()}};
  for (const auto& [words, slug] : cases) {
    if (!slug.empty() || std::string_view(words) == "?!") EXPECT_EQ(DialogueWording::Slug(words), slug);
  }
  EXPECT_EQ(DialogueWording::Slug(std::string(50, 'a')).size(), 40u);
}

// Opens the studio on a fresh dialogue in the library of somebody signed in, and drives it by
// mouse and keys. The blank dialogue has a line n1 that leads to n2. The section holds the studio:
// after Close the pointer must not be used any more.
struct DialogueStudioTest : SignedIn {
  DialogueStudio* studio = nullptr;
  DialogueStudioTest() {
    QueltLibrary::Open("dialogues");
    EXPECT_TRUE(Until([] { return DialogueLibrary::MineRead(); }));
    DialogueDef blank = DialogueLibrary::Blank("A customer complains", "en");
    blank.speakers.push_back({"s3", DialogueSpeaker::Narrator});
    DialoguesSection::Current().Open(*Wait(DialogueLibrary::Library().Create(blank)).document);
    studio = DialoguesSection::Current().studio();
    stage->Run(0.6);
  }
  // Opens the script and puts the cursor into the words of n1, so that a Write right after it
  // lands there.
  void Script() {
    studio->window().OpenTab(DialogueStudio::Script);
    stage->Run(0.3);
    stage->Click("Line_n1/Text");
  }
  void Write(std::string_view text) {
    stage->Type(text);
    stage->Run(0.05);
  }
  void Press(Key key) {
    stage->Press(key);
    stage->Run(0.1);
  }
  void WriteInDetails(std::string_view text) {
    stage->Click(stage->Find("Details").Below<TextField>()->node());
    stage->Press(Key::LeftControl, Key::A);
    Write(text);
  }
  std::string Words(const std::string& step) { return studio->dialogue().Node(step)->text.Get("en"); }
};

}  // namespace

TEST_F(DialogueStudioTest, WhoeverOpensANewOneWritesItsFirstLineAtOnce) {
  // No click comes first: the words land in n1 because opening a new dialogue has put the cursor
  // there. Adding a choice moves it to the first reply.
  Write("This kettle leaks!");
  EXPECT_EQ(Words("n1"), "This kettle leaks!");
  stage->Click("Add_choice");
  stage->Run(0.3);
  Write("Show me.");
  EXPECT_EQ(studio->dialogue().Node(studio->selected())->replies.front().text.Get("en"), "Show me.");
}

TEST_F(DialogueStudioTest, AReplyAndItsAnswerAreWrittenInOnePlace) {
  Write("This kettle leaks!");
  stage->Click("Add_choice");
  stage->Run(0.3);
  const std::string choice = studio->selected();
  const std::pair<const char*, const char*> answers[]{{"A", "Thank you."}, {"B", "That is no help."}};
  for (const auto& [reply, answer] : answers) {
    // The answer field belongs to the reply's row in the details of the choice. Writing into it
    // makes a line and links it to the reply, while the choice stays selected, so both fields can
    // be filled in turn.
    stage->Click(stage->Shown("Reply_" + std::string(reply) + "/Answer").Below<TextField>()->node());
    Write(answer);
    stage->Run(0.3);
  }
  for (const auto& [reply, answer] : answers) {
    const std::string line = studio->dialogue().Next(choice, reply);
    ASSERT_TRUE(studio->dialogue().Node(line)) << reply;
    EXPECT_EQ(Words(line), answer);
  }
  EXPECT_EQ(studio->selected(), choice);
  const auto heightOf = [&](const char* reply) {
    return DialogueSteps::PlaceOf(studio->dialogue(), studio->dialogue().Next(choice, reply)).y;
  };
  EXPECT_LT(heightOf("A"), heightOf("B")) << "on the map they stand in the order of their replies";
}

TEST_F(DialogueStudioTest, AnAnswerIsOnTheMapWhileOneWritesIt) {
  stage->Click("Add_choice");
  stage->Run(0.3);
  stage->Click(stage->Shown("Reply_B/Answer").Below<TextField>()->node());
  Write("Look at it again, please!");
  const std::string line = studio->dialogue().Next(studio->selected(), "B");
  ASSERT_TRUE(Until([&] { return stage->Has("Node_" + line); }));
  Node& card = stage->Find("Node_" + line);
  const Vector2 place = DialogueSteps::PlaceOf(studio->dialogue(), line);
  EXPECT_EQ(card.Get<Box>()->anchoredPosition(), (Vector2{place.x, -place.y}));
  Write(" Do.");
  EXPECT_TRUE(std::ranges::any_of(card.AllBelow<Label>(),
                                  [](Label* label) { return label->text() == "Look at it again, please! Do."; }));
}

TEST_F(DialogueStudioTest, AnswersAreStillSeenWhenTheirChoiceIsChosenAgain) {
  Screen::Set({1280, 720});
  std::string choice;
  const std::pair<const char*, const char*> answers[]{{"A", "Right! Ice is lighter than water."},
                                                      {"B", "Look at it again, please!"}};
  // The choice and both answers are made in one change. Insert gives back an id and the node is
  // looked up only then, since adding steps can move the nodes in memory.
  studio->Do([&](DialogueDef& dialogue) {
    DialogueSteps steps(dialogue);
    choice = steps.Add("choice", {}, "n1", {});
    for (const auto& [reply, answer] : answers)
      dialogue.Node(steps.Insert("line", {choice, reply}))->text.Set("en", answer);
  });
  studio->Select(choice);
  stage->Run(0.3);
  for (const auto& [reply, answer] : answers) {
    const TextField& field = *stage->Shown("Reply_" + std::string(reply) + "/Answer").Below<TextField>();
    EXPECT_EQ(field.text(), answer);
    // The same corner of the text and of its viewport must meet within half a unit; otherwise the
    // words could be scrolled out of sight although the field holds them.
    EXPECT_NEAR(field.label()->box().Corners()[2].y, field.viewport()->Corners()[2].y, 0.5f) << answer;
  }
}

TEST_F(DialogueStudioTest, WhoeverAddsAReplyWritesItAtOnce) {
  Screen::Set({1280, 720});
  stage->Click("Add_choice");
  stage->Run(0.3);
  for (const char* words : {"Perhaps.", "Never."}) {
    stage->Click("dialogues.reply.add");
    stage->Run(0.3);
    Write(words);
    EXPECT_EQ(studio->dialogue().Node(studio->selected())->replies.back().text.Get("en"), words);
  }
}

TEST_F(DialogueStudioTest, ADotThatIsDroppedInTheEmptyOffersWhatFollows) {
  studio->Do([](DialogueDef& dialogue) { DialogueSteps(dialogue).Add("end", Vector2{480, 300}, "n1", {}); });
  stage->Run(0.2);
  const std::string end = studio->dialogue().Next("n1");
  ASSERT_FALSE(end.empty());
  // Let go over nothing, the port opens a picker, and the link to the old target stays until a
  // kind is picked. The new line then goes between n1 and that target.
  stage->Drag("Node_n1/Port_", Vector2{60, -160});
  EXPECT_EQ(studio->dialogue().Next("n1"), end) << "nothing is cut before somebody says so";
  stage->Run(0.2);
  ASSERT_TRUE(stage->Find("Picker").shown());
  stage->Type(DialogueKinds::Name("line"));
  stage->Run(0.2);
  stage->Press(Key::Enter);
  stage->Run(0.3);
  const std::string line = studio->dialogue().Next("n1");
  EXPECT_NE(line, end);
  EXPECT_EQ(studio->dialogue().Next(line), end);
}

TEST_F(DialogueStudioTest, ADialogueIsWrittenWithTheKeysAlone) {
  Script();
  Write("This kettle leaks!");
  Press(Key::Enter);
  Write("You see water on the floor.");
  // A reference, so each check below sees the current state. The nodes inside may move when steps
  // are added, which is why replies looks the choice up by its id each time.
  const DialogueDef& dialogue = studio->dialogue();
  ASSERT_EQ(dialogue.nodes.size(), 3u);
  EXPECT_EQ(dialogue.nodes[2].speaker, "s3") << "somebody else than in the line above";
  Press(Key::Tab);
  Write("May I have a look?");
  Press(Key::Tab);
  Press(Key::Tab);
  const std::string choice = dialogue.nodes[3].id;
  const auto replies = [&]() -> const std::vector<DialogueReply>& { return dialogue.Node(choice)->replies; };
  EXPECT_EQ(dialogue.nodes[3].type, "choice");
  EXPECT_EQ(replies()[0].text.Get("en"), "May I have a look?");
  EXPECT_EQ(replies().size(), 4u);
  Press(Key::Backspace);  // it is empty
  EXPECT_EQ(replies().size(), 3u);
  Write("Ours never leak.");
  Press(Key::Enter);
  Write("/");
  stage->Run(0.2);
  stage->Type("end");
  Press(Key::Enter);
  stage->Run(0.2);
  const std::string after = dialogue.Next(choice, "C");
  ASSERT_TRUE(dialogue.Node(after));
  EXPECT_EQ(dialogue.Node(after)->type, "end") << "it takes the place of the empty line";
  // Every change can be taken back.
  const size_t steps = dialogue.nodes.size();
  // The bound of 40 keeps an undo that never runs out from looping without end. All the way back
  // is the blank dialogue with its two steps.
  for (int i = 0; i < 40 && studio->CanUndo(); ++i) studio->Undo();
  EXPECT_EQ(dialogue.nodes.size(), 2u);
  EXPECT_EQ(Words("n1"), "");
  while (studio->CanRedo()) studio->Redo();
  EXPECT_EQ(dialogue.nodes.size(), steps);
  EXPECT_EQ(Words("n1"), "This kettle leaks!");
  ASSERT_TRUE(Until([&] { return DialogueLibrary::FindMine(dialogue.id)->nodes.size() == steps; })) << "kept by itself";
}

TEST_F(DialogueStudioTest, WhatIsDeletedComesBackWithItsWords) {
  studio->Do([](DialogueDef& dialogue) {
    dialogue.Node("n1")->text.Set("en", "Hello");
    dialogue.Node("n1")->sound["en"] = "https://x/hello.wav";
  });
  stage->Run(0.1);
  stage->Click("Node_n1");
  EXPECT_EQ(studio->selected(), "n1");
  Press(Key::Delete);
  EXPECT_FALSE(studio->dialogue().Node("n1"));
  EXPECT_EQ(studio->dialogue().start, "n2");
  // Undo brings back the whole of n1: its place at the front of the nodes, its words and its
  // voice, and the link to n2 that went with it.
  stage->Press(Key::LeftControl, Key::Z);
  ASSERT_TRUE(studio->dialogue().Node("n1"));
  EXPECT_EQ(Words("n1"), "Hello");
  EXPECT_EQ(studio->dialogue().nodes[0].sound.size(), 1u);
  EXPECT_EQ(Links(studio->dialogue()), "n1>n2");
}

TEST_F(DialogueStudioTest, AnEventKeepsItsNameWhenTheNextStepIsAdded) {
  stage->Click("Add_action");
  stage->Run(0.5);
  const std::string step = studio->selected();
  WriteInDetails("Door opens");
  // The cursor is still in the field and no Enter was pressed, so the shortcut itself must see to
  // it that the name reaches this step. It is stored as a slug: Door opens becomes door_opens.
  stage->Press(Key::LeftControl, Key::N);
  EXPECT_EQ(studio->dialogue().Node(step)->actions.front().name, "door_opens");
}

TEST_F(DialogueStudioTest, OneUndoTakesBackOneChange) {
  Script();
  Write("This kettle leaks!");
  Press(Key::Enter);
  ASSERT_EQ(studio->dialogue().nodes.size(), 3u);
  stage->Press(Key::LeftControl, Key::Z);
  EXPECT_EQ(studio->dialogue().nodes.size(), 2u);
  EXPECT_EQ(Words("n1"), "This kettle leaks!");
}

TEST_F(DialogueStudioTest, WhoHasWrittenHasTheKeysOfTheMapBack) {
  Write("This kettle leaks!");
  Press(Key::Escape);
  stage->Click("Node_n2");
  stage->Run(0.2);
  const std::string before = studio->dialogue().Node("n2")->outcome;
  WriteInDetails("happy");
  Press(Key::Enter);
  EXPECT_EQ(studio->dialogue().Node("n2")->outcome, "happy");
  // Enter has ended the writing, so this undo is for the dialogue and not for the text field, and
  // Delete below removes the step rather than a letter.
  stage->Press(Key::LeftControl, Key::Z);
  EXPECT_EQ(studio->dialogue().Node("n2")->outcome, before);
  Press(Key::Delete);
  EXPECT_FALSE(studio->dialogue().Node("n2"));
}

// The words that are typed into the details change the card, and a click that ends the typing still selects.
TEST_F(DialogueStudioTest, AClickOnACardWhileOneTypesSelectsIt) {
  stage->Click("Node_n1");
  stage->Run(0.2);
  stage->Click(stage->Find("Details").Below<TextField>()->node());
  Write("Good morning");
  EXPECT_EQ(stage->Find("Node_n1/Content/Words").Get<Label>()->text(), "Good morning");
  stage->Click("Node_n2");
  EXPECT_EQ(studio->selected(), "n2");
  EXPECT_EQ(Words("n1"), "Good morning");
}

TEST_F(DialogueStudioTest, TheChosenStepAndTheNextStandFreeBesideTheDetails) {
  Screen::Set({1280, 720});
  studio->Select("");
  std::string line, next;
  studio->Do([&](DialogueDef& dialogue) {
    DialogueSteps steps(dialogue);
    line = steps.Add("line", Vector2{1060, 240}, "", {});
    next = steps.Add("line", Vector2{1400, 240}, "", {});
    steps.Link(line, "", next);
  });
  stage->Run(1);
  const auto right = [this](const std::string& name) { return stage->Find(name).Get<Box>()->Corners()[2].x; };
  const float before = right("Node_" + next);
  stage->Click("Node_" + line);
  // The button stays down for a whole second, during which the map must not move. It makes room
  // only after the release.
  stage->HoldMouse(true);
  stage->Run(1);
  EXPECT_EQ(right("Node_" + next), before) << "nothing moves away from whoever presses again, or drags";
  stage->HoldMouse(false);
  stage->Run(1.5);
  // Before the click the next card reached past the edge of the stage. Without that, the last
  // check would hold even if the map had never moved.
  EXPECT_GT(before, right("QueltDialogueStudio/Card/Stage"));
  EXPECT_LT(right("Node_" + next), right("QueltDialogueStudio/Card/Stage"));
}

TEST_F(DialogueStudioTest, ItsNameIsWrittenInTheLanguageOfItsWords) {
  studio->Do([](DialogueDef& dialogue) { dialogue.title.Set("fr", "Un client se plaint"); });
  studio->SetLanguage("fr");
  const auto shown = [this] { return stage->Find("Left/Name").Get<Label>()->text(); };
  EXPECT_EQ(shown(), "Un client se plaint");
  stage->Click("Left/Rename");
  stage->Run(0.3);
  stage->Press(Key::LeftControl, Key::A);
  Write("La bouilloire");
  Press(Key::Enter);
  EXPECT_EQ(shown(), "La bouilloire");
  EXPECT_EQ(studio->dialogue().title.Get("fr"), "La bouilloire");
  EXPECT_EQ(studio->dialogue().title.Get("en"), "A customer complains");
}

TEST_F(DialogueStudioTest, APortIsPulledToTheNextStep) {
  std::string line;
  studio->Do([&](DialogueDef& dialogue) {
    DialogueSteps steps(dialogue);
    line = steps.Add("line", Vector2{480, 300}, "", {});
  });
  stage->Run(0.2);
  stage->Drag("Node_n1/Port_", "Node_" + line);
  EXPECT_EQ(Links(studio->dialogue()), "n1>" + line);
  stage->Run(0.2);
  // Down on the screen means a smaller y there but a larger one on the map, so the stored place
  // grows.
  stage->Drag("Node_n1", Vector2{0, -60});
  const float moved = DialogueSteps::PlaceOf(studio->dialogue(), "n1").y;
  EXPECT_GT(moved, 120);
  stage->Run(0.2);
  const Vector2 at = stage->Reach("Node_n1");
  stage->MoveMouse(at);
  stage->HoldMouse(true);
  stage->MoveMouse(at - Vector2{0, 50});
  // Escape comes while the button is still down, so the release after it must not drop the card at
  // the new spot. Both are checked, the stored place and the card itself.
  stage->Press(Key::Escape);
  stage->HoldMouse(false);
  stage->Run(0.2);
  EXPECT_EQ(DialogueSteps::PlaceOf(studio->dialogue(), "n1").y, moved);
  EXPECT_LT((stage->Reach("Node_n1") - at).Length(), 1) << "it is back";
}

TEST_F(DialogueStudioTest, EscapePutsBackWhatIsDraggedOnTheMap) {
  studio->Do([&](DialogueDef& dialogue) { DialogueSteps(dialogue).Add("line", Vector2{480, 300}, "", {}); });
  stage->Run(0.5);
  const auto now = [this] {
    // The whole dialogue is compared as text, so whatever a cancelled drag leaves behind shows up,
    // be it a step, a link or a place.
    Json all = Record::ToTree(studio->dialogue());
    all.erase("version");  // it is saved meanwhile
    return WriteJson(all);
  };
  const std::string before = now();
  for (const char* name : {"Node_n1", "Node_n1/Port_", "Dock/Add_line"}) {
    SCOPED_TRACE(name);
    const Vector2 card = stage->Reach("Node_n1"), at = stage->Reach(name);
    stage->MoveMouse(at);
    stage->HoldMouse(true);
    for (int i = 1; i < 4; ++i) stage->MoveMouse(at + Vector2{60, 40} * static_cast<float>(i));
    stage->Press(Key::Escape);
    stage->HoldMouse(false);
    stage->Run(0.6);
    EXPECT_EQ(now(), before);
    EXPECT_EQ(stage->Reach("Node_n1"), card);
  }
}

TEST_F(DialogueStudioTest, UnderFingersTheRepliesOfTheChosenStepOpenAndArePulled) {
  AsPhone(*stage);
  std::string choice, line;
  studio->Do([&](DialogueDef& dialogue) {
    DialogueSteps steps(dialogue);
    choice = steps.Add("choice", Vector2{160, 220}, "", {});
    line = steps.Add("line", Vector2{480, 80}, "", {});
  });
  stage->Run(0.2);
  const auto high = [&] { return stage->Find("Node_" + choice).Get<Box>()->height(); };
  const float closed = high();
  stage->Click("Node_" + choice + "/Content/Head");
  stage->Run(1.5);
  EXPECT_EQ(studio->selected(), choice);
  EXPECT_GT(high(), closed);
  stage->Drag("Node_" + choice + "/Port_B", "Node_" + line);
  EXPECT_EQ(studio->dialogue().Next(choice, "B"), line);
}

// There, a map shows all its cards, however small they are.
TEST_F(DialogueStudioTest, OnTabletsTheRepliesOfTheChosenStepAreAFingerApartOnAWideMap) {
  AsPhone(*stage);
  std::string choice;
  studio->Do([&](DialogueDef& dialogue) {
    DialogueSteps steps(dialogue);
    choice = steps.Add("choice", Vector2{160, 220}, "", {});
    steps.Add("line", Vector2{2200, 80}, "", {});
  });
  Screen::Set({1440, 1080});
  stage->Run(0.5);
  studio->Select(choice);
  stage->Run(1);
  const auto height = [&](const char* port) {
    const Node& node = stage->Find("Node_" + choice + "/" + port);
    return PixelArea(node, node.Get<Box>()->rect()).center().y;
  };
  constexpr float Finger = 0.047f;  // of the screen's height: 7 mm
  // A stands above B and y grows upwards here, so the difference is positive. On a screen 1080
  // high it has to be more than 0.047 * 1080, about 51.
  EXPECT_GT(height("Port_A") - height("Port_B"), Finger * Screen::Size().y);
}

TEST_F(DialogueStudioTest, AVoiceBelongsToItsLineAlsoWhenTheStudioHasClosed) {
  const std::string id = studio->dialogue().id;
  std::vector<float> tone(48000);
  // 48000 samples at 48000 a second make one second of a quiet tone; the stored length is compared
  // with that at the end.
  for (size_t i = 0; i < tone.size(); ++i) tone[i] = std::sin(static_cast<float>(i) * 0.04f) * 0.3f;
  // A few samples come first, so that there is a microphone called Desk to select before the
  // recording begins.
  Microphones::Play("Desk", std::vector<float>(10), 48000);
  Quelt::UI::QueltMicrophone::Select("Desk", "Desk");
  studio->voices().ToggleRecording("n1", "en");
  EXPECT_TRUE(studio->voices().IsRecording("n1", "en"));
  Microphones::Play("Desk", tone, 48000);
  // The studio closes in the middle of a recording and is gone afterwards. From here on the test
  // goes by the id taken at the start and looks at the library's copy.
  studio->Close();
  EXPECT_FALSE(DialoguesSection::Current().studio());
  ASSERT_TRUE(Until([&] { return VoiceHost::Has(DialogueLibrary::FindMine(id)->Node("n1"), "en"); }));
  EXPECT_NEAR(DialogueLibrary::FindMine(id)->Node("n1")->seconds.at("en"), 1, 0.11);
}

// The window of a line has a voice for each language, whichever one writes in.
TEST_F(DialogueStudioTest, OneSpeaksALineInAnotherLanguage) {
  studio->Do([](DialogueDef& dialogue) { dialogue.languages = {"en", "fr"}; });
  std::vector<float> tone(48000);
  for (size_t i = 0; i < tone.size(); ++i) tone[i] = std::sin(static_cast<float>(i) * 0.04f) * 0.3f;
  Microphones::Play("Desk", std::vector<float>(10), 48000);
  Quelt::UI::QueltMicrophone::Select("Desk", "Desk");
  studio->OpenLine("n1");
  stage->Run(0.5);
  stage->Click("Voice_fr/Actions/characters.voice.record");
  Microphones::Play("Desk", tone, 48000);
  stage->Run(0.2);
  EXPECT_FALSE(stage->Find("Voice_en/Actions/characters.voice.record").Get<Control>()->interactable())
      << "there is one microphone";
  stage->Click("Voice_fr/Actions/characters.voice.stop");
  const auto has = [&](const char* language) { return VoiceHost::Has(studio->dialogue().Node("n1"), language); };
  ASSERT_TRUE(Until([&] { return has("fr"); }));
  EXPECT_FALSE(has("en"));
  stage->Run(0.2);
  stage->Click("Voice_fr/Actions/RemoveVoice");
  EXPECT_FALSE(has("fr"));
}

TEST_F(DialogueStudioTest, AVoiceStaysWithItsLineWhileOthersMove) {
  std::vector<float> tone(48000);
  for (size_t i = 0; i < tone.size(); ++i) tone[i] = std::sin(static_cast<float>(i) * 0.04f) * 0.3f;
  // Starts a recording and leaves it running, so that the dialogue can be changed in the middle of
  // it. Whoever calls this has to stop it.
  const auto speak = [&](const std::string& place) {
    Microphones::Play("Desk", std::vector<float>(10), 48000);
    Quelt::UI::QueltMicrophone::Select("Desk", "Desk");
    studio->voices().ToggleRecording(place, "en");
    Microphones::Play("Desk", tone, 48000);
  };
  speak("n1");
  studio->Do([](DialogueDef& dialogue) {  // it becomes the first of several
    DialogueNode& node = *dialogue.Node("n1");
    // Copied before the type and the variants change. Three empty variants are made and the old
    // line is put in front of them, which gives four; the recording of n1 has to follow it to
    // n1#0.
    const DialogueLine said = node;
    node.type = DialogueNode::Random;
    node.variants.resize(3);
    node.variants.insert(node.variants.begin(), said);
  });
  EXPECT_TRUE(studio->voices().IsRecording("n1#0", "en"));
  studio->voices().StopRecording();
  const auto voiced = [this] {
    std::string all;
    for (const DialogueLine& line : studio->dialogue().Node("n1")->variants)
      all += VoiceHost::Has(&line, "en") ? "v" : "-";
    return all;
  };
  ASSERT_TRUE(Until([&] { return voiced() == "v---"; })) << voiced();
  speak("n1#2");
  studio->Do([](DialogueDef& dialogue) {
    std::vector<DialogueLine>& lines = dialogue.Node("n1")->variants;
    // The recording belongs to the third variant, n1#2. With the second erased it moves up to
    // index 1, so the result is vv- and not v-v.
    lines.erase(lines.begin() + 1);
  });
  studio->voices().StopRecording();
  EXPECT_TRUE(Until([&] { return voiced() == "vv-"; })) << voiced();
}

TEST_F(DialogueStudioTest, ItIsTriedOutFromWhereOneIs) {
  std::string later;
  studio->Do([&](DialogueDef& dialogue) {
    dialogue.speakers[0].kind = DialogueSpeaker::Narrator;  // nobody has to be chosen for it
    DialogueSteps steps(dialogue);
    // Inserted before a node is looked up, since a new step can move the nodes in memory and leave
    // a pointer behind.
    later = steps.Insert("line", {"n1"});
    dialogue.Node("n1")->text.Set("en", "Good morning");
    dialogue.Node(later)->text.Set("en", "And good evening");
  });
  studio->Select(later);
  QueltEditPresenter::Ensure().Session().SetCanEdit(true);
  QueltEditPresenter::Ensure().Session().SetEditing(true);
  stage->Run(0.2);
  // F5 plays from the selected step, not from the start. The studio's window makes way and Quiet
  // hides other canvases, but not the one the dialogue is shown on.
  stage->Press(Key::F5);
  stage->Run(0.5);
  DialogueRun* run = QueltDialogues::Current();
  ASSERT_TRUE(run);
  EXPECT_EQ(run->NodeId(), later);
  EXPECT_FALSE(studio->window().IsShown());
  EXPECT_TRUE(Quiet::Now()) << "it would lie on the editor's panels";
  EXPECT_FALSE(Quiet::Hides(*Canvas::Of(stage->Shown("QueltDialogue"))));
  studio->Do([&](DialogueDef& dialogue) { dialogue.Node(later)->text.Set("en", "Changed"); });
  EXPECT_EQ(run->Def->Node(later)->text.Get("en"), "And good evening") << "it plays what it began with";
  run->Stop();
  EXPECT_TRUE(Until([&] { return studio->window().IsShown(); }, 2)) << "on the same dialogue";
  EXPECT_EQ(studio->selected(), later);
  EXPECT_FALSE(Quiet::Now());
}

// Others who are to play it read it from the library.
TEST_F(DialogueStudioTest, ItIsSavedOnlyOnceItIsInTheLibrary) {
  service.Leave();
  studio->Do([](DialogueDef& dialogue) { dialogue.Node("n1")->text.Set("en", "Hello"); });
  // The second call finds nothing new to write, yet it mustn't report success before the words
  // have reached the library. With the service away both stay open; once it is back, waiting for
  // the second is enough.
  const Task<bool> first = studio->Save(), second = studio->Save();
  stage->Run(1);
  EXPECT_FALSE(first.Done());
  EXPECT_FALSE(second.Done()) << "nothing new was written, but the words are still on their way";
  service.Return();
  EXPECT_TRUE(Wait(second));
  EXPECT_EQ(DialogueLibrary::FindMine(studio->dialogue().id)->Node("n1")->text.Get("en"), "Hello");
}
