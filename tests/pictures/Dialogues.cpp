/*
 * Builds a sample conversation in memory and photographs the studio that edits it: the map, the
 * script and, except on a phone, the settings and a single line. The pictures pick nodes by their
 * place in the list, so the order in which the conversation adds them matters as much as the links
 * between them.
 */
#include "app/Start.h"
#include "app/activity/dialogues/studio/DialogueSteps.h"
#include "app/activity/dialogues/studio/DialogueStudio.h"
#include "tests/pictures/Pictures.h"

using namespace Quelt::Creator;

namespace {

// A customer complains, and it matters what one answers.
DialogueDef Complaint() {
  DialogueDef dialogue = DialogueLibrary::Blank("A customer complains", "en");
  dialogue.languages = {"en", "fr"};
  dialogue.speakers[0].name.Set("en", "Customer");
  dialogue.speakers.push_back({"s3", DialogueSpeaker::Narrator});
  // Makes a node, stores it and gives it a place on the map, then returns its id for the links.
  // For an end the words are its outcome; for other types they are its English text.
  const auto add = [&](const char* type, Vector2 place, const char* words, const char* mood = "neutral") {
    DialogueNode node = DialogueSteps(dialogue).New(type);
    node.mood = mood;
    if (node.type == DialogueNode::End)
      node.outcome = words;
    else
      node.text.Set("en", words);
    // Copied before the node is moved away. Put comes after push_back, since it is given only the
    // id and has to find the node by it.
    const std::string id = node.id;
    dialogue.nodes.push_back(std::move(node));
    DialogueSteps(dialogue).Put(id, place);
    return id;
  };
  // The blank dialogue brings nodes of its own. Without them the list starts with the first line,
  // followed by the choice.
  dialogue.nodes.clear();
  dialogue.links.clear();
  DialogueSteps steps(dialogue);
  const std::string first = add("line", {120, 190}, "This kettle leaks! I only bought it yesterday.", "annoyed");
  const std::string choice = add("choice", {430, 165}, "");
  // Declared in one statement but still added from left to right, so the receipt line is nodes[3],
  // which Draw clicks later.
  const std::string look = add("line", {740, 85}, "Please do. It drips here, at the spout."),
                    receipt = add("line", {740, 245}, "The receipt? Somewhere in this bag ..."),
                    patience = add("condition", {740, 405}, ""), good = add("end", {1050, 85}, "Kettle exchanged"),
                    bad = add("end", {1050, 370}, "He walks out"),
                    fine = add("line", {1050, 490}, "Fine. Then show me how it works, please.", "annoyed");
  dialogue.start = first;
  dialogue.layout[DialogueDef::StartMarker] = {10, 213};
  // Three replies are filled in below, so this must come before replies[2] is used.
  steps.AddReply(choice);
  std::vector<DialogueReply>& replies = dialogue.Node(choice)->replies;
  replies[0].text.Set("en", "Oh no. May I have a look?");
  replies[0].points = 5;
  replies[1].text.Set("en", "Do you have the receipt?");
  replies[2].text.Set("en", "Ours never leak.");
  replies[2].points = -5;
  // Below 2 the answer is yes and he walks out; with a patience of 2 or more it is no, and he asks
  // to be shown how the kettle works.
  DialogueCondition& condition = *dialogue.Node(patience)->condition;
  condition.kind = DialogueCondition::Variable;
  condition.variable = "patience";
  condition.op = "<";
  condition.value = "2";
  dialogue.Node(good)->tone = DialogueNode::Success;
  dialogue.Node(bad)->tone = DialogueNode::Failure;
  // The middle value names the way out of a node: empty for a line, a letter for a reply, yes or
  // no for a condition. Reply A, worth 5 points, leads by way of look to the good end.
  const DialogueLink links[] = {{first, "", choice},     {choice, "A", look}, {choice, "B", receipt},
                                {choice, "C", patience}, {look, "", good},    {patience, "yes", bad},
                                {patience, "no", fine}};
  dialogue.links.assign(std::begin(links), std::end(links));
  // The recording and its length belong together, and both are stored for English only.
  dialogue.Node(first)->sound["en"] = "https://example.com/voice.wav";
  dialogue.Node(first)->seconds["en"] = 4;
  return dialogue;
}

// Goes through the studio in one session. The pauses give windows and tabs time to open before
// they are saved or clicked.
void Draw(const std::string& name, Vector2 size, bool phone) {
  Stage stage(StartQuelt);
  Picture::OnDevice(phone);
  Picture::SetSize(size);
  stage.Run(0.1);
  Own<DialogueStudio> studio = DialogueStudio::Open(Complaint());
  stage.Run(0.8);
  // Selects the choice, so the map is shown with a node picked out.
  studio->Select(studio->dialogue().nodes[1].id);
  stage.Run(0.5);
  Picture::Save(stage, "dialogue-map-" + name);
  // The selection is cleared before the change to the script, where a text is clicked instead.
  studio->Select({});
  studio->window().OpenTab(DialogueStudio::Script);
  stage.Run(0.5);
  stage.Click("Line_" + studio->dialogue().nodes[3].id + "/Text");
  stage.Run(0.5);
  Picture::Save(stage, "dialogue-script-" + name);
  stage.Press(Key::Escape);  // the text was being written
  if (phone) return;
  EventSystem::Current()->Select(nullptr);  // the mouse opens the settings
  studio->OpenSettings();
  stage.Run(0.8);
  Picture::Save(stage, "dialogue-settings");
  studio->OpenLine(studio->dialogue().nodes[0].id);
  stage.Run(0.8);
  Picture::Save(stage, "dialogue-line");
}

}  // namespace

// The studio in which conversations are written.
PICTURE("dialogue-studio") {
  // The name marks the map and script pictures, which are taken at all three sizes.
  Draw("desktop", {1280, 720}, false);
  Draw("large", {1920, 1080}, false);
  Draw("phone", {2400, 1080}, true);
}
