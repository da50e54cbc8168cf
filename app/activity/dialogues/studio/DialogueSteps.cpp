/*
 * Edits the graph of a dialogue in place: its nodes, the links between their exits, the layout of
 * the cards and the start step. Add and Insert build a node with New, look for a place, connect it
 * and only then append it, so pointers into the node list are used before the list can grow. Links
 * name steps by id, so they may be written before the node they lead to is in the list. Erase is
 * the shared last stage of Insert, Remove and CloseGap; it leaves the start alone, so each of them
 * mends it. The dialogue is held by reference and must outlive this object.
 */
#include "app/activity/dialogues/studio/DialogueSteps.h"

#include "app/interface/kit/QueltLoc.h"
#include "base/Numbers.h"

namespace Quelt::Creator {

namespace {
// With CardWidth at 250 this leaves a gap of 60, more than the margin of 20 that FreeSpot asks
// for.
constexpr float Beside = 310;  // from one card to the next
}

// ---- places

Vector2 DialogueSteps::PlaceOf(const DialogueDef& dialogue, const std::string& step) {
  // A stored place needs both numbers; otherwise the step falls into a grid of four columns.
  const auto place = dialogue.layout.find(step);
  if (place != dialogue.layout.end() && place->second.size() >= 2) return {place->second[0], place->second[1]};
  if (step == DialogueDef::StartMarker) return {24, 96};
  // The step at index 5 lands in column 1, row 1, which is {460, 300}. An unknown id gets the
  // index after the last node, so it still has a place.
  const auto at = std::ranges::find(dialogue.nodes, step, &DialogueNode::id) - dialogue.nodes.begin();
  return {static_cast<float>(at % 4) * 300 + 160, static_cast<float>(at / 4) * 220 + 80};
}

void DialogueSteps::Put(const std::string& step, Vector2 place) {
  dialogue_.layout[step] = {Numbers::Round(place.x), Numbers::Round(place.y)};
}

// Moves down in steps of 60 until no card overlaps, keeping 20 between cards and counting 100 for
// the height of the new one. With a card of height 120 at {0, 0}, the wish {0, 0} ends at {0,
// 180}, since 120 is still less than 140. After 40 tries, 2400 further down, the place is taken
// even if it is occupied.
Vector2 DialogueSteps::FreeSpot(Vector2 place) const {
  const auto taken = [&](const DialogueNode& node) {
    const Vector2 other = PlaceOf(dialogue_, node.id);
    const float height = height_ ? height_(node.id) : 120;
    return place.x < other.x + CardWidth + 20 && other.x < place.x + CardWidth + 20 &&
           place.y < other.y + height + 20 && other.y < place.y + 100;
  };
  for (int tries = 0; tries < 40 && std::ranges::any_of(dialogue_.nodes, taken); ++tries) place.y += 60;
  return place;
}

// ---- links

bool DialogueSteps::Link(const std::string& from, const std::string& port, const std::string& to) {
  // False means that nothing was changed. A step can't lead to itself.
  if (from == to) return false;
  // The start marker has no link of its own: what it leads to is the start field, which can't be
  // emptied here.
  if (from == DialogueDef::StartMarker) {
    if (to.empty() || dialogue_.start == to) return false;
    dialogue_.start = to;
    return true;
  }
  if (dialogue_.Next(from, port) == to) return false;
  // An exit leads to one step at most, so its old link goes before the new one is added. With an
  // empty target it just goes.
  std::erase_if(dialogue_.links, [&](const DialogueLink& link) { return link.from == from && link.port == port; });
  if (!to.empty()) dialogue_.links.push_back({from, port, to});
  return true;
}

// A question leads on by its right answer, whatever the order of its exits. A step without exits
// gives nothing, and Insert then leaves what followed unconnected.
std::optional<std::string> DialogueSteps::FirstExit(const DialogueNode& node) {
  const std::vector<std::string> exits = node.Exits();
  if (node.type == DialogueNode::Question) return DialogueNode::Right;
  return exits.empty() ? std::nullopt : std::optional(exits[0]);
}

// ---- steps

std::string DialogueSteps::FirstSpeaker() const {
  // Characters come before narrators, wherever they stand in the list. If there are neither, the
  // result is empty, even when there are players.
  for (const char* kind : {DialogueSpeaker::Character, DialogueSpeaker::Narrator}) {
    const auto first = std::ranges::find(dialogue_.speakers, kind, &DialogueSpeaker::kind);
    if (first != dialogue_.speakers.end()) return first->id;
  }
  return {};
}

// Only builds the step: the caller has to append it, and until then its id isn't in the dialogue.
DialogueNode DialogueSteps::New(const std::string& type) const {
  DialogueNode node;
  node.id = dialogue_.NewNodeId();
  node.type = type;
  if (type == DialogueNode::Line) {
    node.speaker = FirstSpeaker();
  } else if (type == DialogueNode::Choice) {
    // Starts with as many replies as RemoveReply leaves at least. Their ids are also the ports of
    // the links that leave the choice.
    node.replies.resize(2);
    node.replies[0].id = "A";
    node.replies[1].id = "B";
  } else if (type == DialogueNode::Condition) {
    node.condition.emplace().kind = DialogueCondition::Random;
  } else if (type == DialogueNode::Action) {
    node.actions.push_back({.kind = DialogueAction::Event, .name = "event_" + node.id});
  } else if (type == DialogueNode::Random) {
    node.variants.resize(2);
    for (DialogueLine& variant : node.variants) variant.speaker = FirstSpeaker();
  } else if (type == DialogueNode::End) {
    node.outcome = UI::QueltLoc::Get("dialogues.end.defaultOutcome");
  }
  return node;
}

std::string DialogueSteps::Add(const std::string& type, std::optional<Vector2> place, const std::string& beside,
                               Vector2 middle) {
  DialogueNode node = New(type);
  const std::string id = node.id;
  const DialogueNode* before = dialogue_.Node(beside);
  // It follows where the conversation stopped or ended: after the first reply without an answer, for example. An end
  // then comes after the new step.
  const std::vector<std::string> exits = before ? before->Exits() : std::vector<std::string>();
  // An end counts as an open exit only if the new step can lead on to it. Otherwise putting the
  // step before the end would cut the end off.
  const auto isEnd = [&](const std::string& step) {
    const DialogueNode* there = dialogue_.Node(step);
    return there && there->type == DialogueNode::End && !node.Exits().empty();
  };
  const auto open = std::ranges::find_if(exits, [&](const std::string& exit) {
    const std::string next = dialogue_.Next(beside, exit);
    return next.empty() || isEnd(next);
  });
  const bool follows = open != exits.end();
  // Read before Link below replaces this connection; empty if the exit led nowhere.
  const std::string end = follows ? dialogue_.Next(beside, *open) : "";
  const bool ends = !end.empty();
  if (!place) {
    const Vector2 next = before ? PlaceOf(dialogue_, beside) + Vector2{Beside, 0} : middle;
    // The end gives way before FreeSpot looks, or the new card would be pushed below it. From a
    // step at {0, 0} with its end at {310, 0}, the end moves to {620, 0} and the new step takes
    // {310, 0}.
    if (ends && (PlaceOf(dialogue_, end) - next).Length() < CardWidth) Put(end, next + Vector2{Beside, 0});
    place = FreeSpot(next);
  }
  if (follows) Link(beside, *open, id);
  if (ends) {
    // All exits of the new step lead to the end, so both replies of a new choice do.
    for (const std::string& exit : node.Exits()) dialogue_.links.push_back({id, exit, end});
  }
  dialogue_.nodes.push_back(std::move(node));
  Put(id, *place);
  // Covers the first step of an empty dialogue and a start that names no existing step.
  if (!dialogue_.Node(dialogue_.start)) dialogue_.start = id;
  return id;
}

std::string DialogueSteps::Insert(const std::string& type, const Exit& after, const std::string& replaced,
                                  const std::string& speaker) {
  DialogueNode node = New(type);
  if (type == DialogueNode::Line && !speaker.empty()) node.speaker = speaker;
  const std::string id = node.id;
  const std::optional<std::string> exit = FirstExit(node);
  Vector2 place{80, 120};
  if (!replaced.empty())
    place = PlaceOf(dialogue_, replaced);
  else if (dialogue_.Node(after.step))
    place = PlaceOf(dialogue_, after.step) + Vector2{Beside, 40};
  // An end stays to the right of what comes before it. It makes room first: answers stand in the order of their
  // replies.
  const std::string last = replaced.empty() ? dialogue_.Next(after.step, after.port) : "";
  // Moves the end to the right only, never back to the left, and keeps its height on the map.
  if (const DialogueNode* end = dialogue_.Node(last); exit && end && end->type == DialogueNode::End)
    Put(last, {std::max(PlaceOf(dialogue_, last).x, place.x + Beside), PlaceOf(dialogue_, last).y});
  // A step that replaces another takes exactly its place, so it needs no search.
  if (replaced.empty() && dialogue_.Node(after.step)) place = FreeSpot(place);
  dialogue_.nodes.push_back(std::move(node));
  Put(id, place);

  // Must be read before the links change, as Link and Erase both drop the connection it comes
  // from. Between a and b this gives a, new step, b.
  const std::string next = replaced.empty() ? dialogue_.Next(after.step, after.port) : dialogue_.Next(replaced);
  if (!replaced.empty()) {
    for (DialogueLink& link : dialogue_.links) {
      // Redirected before Erase, which would delete these links along with the old step.
      if (link.to == replaced) link.to = id;
    }
    if (dialogue_.start == replaced) dialogue_.start = id;
    Erase(replaced);
  } else if (!after.step.empty()) {
    Link(after.step, after.port, id);
  }
  if (exit && !next.empty() && next != id) dialogue_.links.push_back({id, *exit, next});
  if (!dialogue_.Node(dialogue_.start)) dialogue_.start = id;
  return id;
}

// Copies the content of the step but none of its links, which are kept apart from the nodes. The
// copy starts 60 lower and moves on down if that is taken.
std::string DialogueSteps::Double(const std::string& step) {
  const DialogueNode* original = dialogue_.Node(step);
  if (!original) return {};
  DialogueNode copy = *original;
  copy.id = dialogue_.NewNodeId();
  const std::string id = copy.id;
  const Vector2 place = FreeSpot(PlaceOf(dialogue_, step) + Vector2{0, 60});
  dialogue_.nodes.push_back(std::move(copy));
  Put(id, place);
  return id;
}

void DialogueSteps::Erase(const std::string& step) {
  std::erase_if(dialogue_.links, [&](const DialogueLink& link) { return link.from == step || link.to == step; });
  std::erase_if(dialogue_.nodes, [&](const DialogueNode& node) { return node.id == step; });
  dialogue_.layout.erase(step);
}

// If the start is removed, the first step left in the list takes over, or none if the dialogue is
// now empty.
void DialogueSteps::Remove(const std::string& step) {
  Erase(step);
  if (dialogue_.start == step) dialogue_.start = dialogue_.nodes.empty() ? "" : dialogue_.nodes[0].id;
}

void DialogueSteps::CloseGap(const std::string& step) {
  const std::string next = dialogue_.Next(step);
  if (next != step) {
    for (DialogueLink& link : dialogue_.links) {
      // A link from the next step back to this one isn't redirected, as it would lead to itself;
      // Erase drops it. With a to b, b to c and c to b, removing b leaves only a to c.
      if (link.to == step && link.from != next) link.to = next;
    }
    // If nothing follows, the redirected links now have an empty target, and they must not stay.
    std::erase_if(dialogue_.links, [](const DialogueLink& link) { return link.to.empty(); });
  }
  if (dialogue_.start == step && next != step) dialogue_.start = next;
  Erase(step);
  // Still needed when the step led to itself or to nothing: then the first step left becomes the
  // start.
  if (dialogue_.start == step || dialogue_.start.empty())
    dialogue_.start = dialogue_.nodes.empty() ? "" : dialogue_.nodes[0].id;
}

// ---- replies

std::string DialogueSteps::AddReply(const std::string& choice) {
  DialogueNode* node = dialogue_.Node(choice);
  if (!node || node->replies.size() >= Most) return {};
  // Begins at the letter for the count and goes past those in use. With A and C left, the count 2
  // gives C, which is taken, so the new reply is D.
  std::string id(1, static_cast<char>('A' + node->replies.size()));
  while (node->Reply(id)) ++id[0];
  node->replies.emplace_back().id = id;
  return id;
}

bool DialogueSteps::RemoveReply(const std::string& choice, const std::string& reply) {
  DialogueNode* node = dialogue_.Node(choice);
  if (!node || !node->Reply(reply) || node->replies.size() <= Fewest) return false;
  std::erase_if(node->replies, [&](const DialogueReply& one) { return one.id == reply; });
  // Without this, a later reply with the same letter would take over the old link.
  std::erase_if(dialogue_.links, [&](const DialogueLink& link) { return link.from == choice && link.port == reply; });
  return true;
}

// ---- who speaks

std::string DialogueSteps::NextSpeaker(const Exit& after, const std::vector<std::string>& above) const {
  const std::vector<DialogueSpeaker>& speakers = dialogue_.speakers;
  if (speakers.empty()) return {};
  const DialogueNode* line = dialogue_.Node(after.step);
  // Turns are taken only straight after a line. After a port or another kind of step the first
  // speaker begins, or whoever is first in the list if there are only players.
  if (!after.port.empty() || !line || line->type != DialogueNode::Line) {
    std::string first = FirstSpeaker();
    return first.empty() ? speakers[0].id : first;
  }
  // The nearest earlier voice that isn't the current one answers, if it still exists. After a line
  // of s1 with s1 and s2 above, that is s2.
  for (const std::string& speaker : above) {
    if (speaker != line->speaker && dialogue_.Speaker(speaker)) return speaker;
  }
  const auto other = [&](bool players) {
    return std::ranges::find_if(
        speakers, [&](const DialogueSpeaker& one) { return one.id != line->speaker && (players || !one.IsPlayer()); });
  };
  // Without an earlier voice, others are tried first without the players, then with them. A lone
  // speaker goes on.
  for (bool players : {false, true}) {
    if (const auto found = other(players); found != speakers.end()) return found->id;
  }
  return line->speaker;
}

}  // namespace Quelt::Creator
