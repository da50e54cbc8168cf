// What a group's choice says to each of its people.
#include "app/activity/dialogues/SharedRun.h"
#include "app/interface/kit/QueltLoc.h"
#include "base/Text.h"

namespace Quelt::Creator {

using UI::QueltLoc;
using Modes = DialogueModes;

namespace {

// Names beyond `most` are left out without a sign: of three people with a limit of two, the first
// two appear.
std::string Names(const std::vector<int32_t>& actors, size_t most, std::string_view between = ", ") {
  std::vector<std::string> names;
  for (int32_t actor : actors) {
    if (names.size() < most) names.push_back(SharedRun::NameOf(actor));
  }
  return Text::Join(names, between);
}

}  // namespace

// Builds the card for the person on this device, so the same state gives each of them other words.
// A tie and the modes with a single chooser set `live` by whether that is the person here; Vote,
// Agree and Discuss leave it as it is.
DialogueGroupCard SharedRun::Card() const {
  const GroupDecision::Picks picks = Picks();
  const std::vector<int32_t> here = Present();
  const bool mine = state_.chooser == Me(), tie = state_.phase == SharedState::Tie;
  const std::string chooser = NameOf(state_.chooser), &mode = state_.mode;
  std::map<std::string, std::vector<int32_t>> by;  // who picked what
  // Turns the picks round, from reply by person to people by reply. A reply that nobody picked has
  // no entry, and so gets no note below.
  for (const auto& [actor, reply] : picks) by[reply].push_back(actor);
  const auto own = picks.find(Me());

  DialogueGroupCard card;
  if (own != picks.end()) card.marked = own->second;
  // Asked before the mode, so in a tie the host's choice and its deadline show, whatever the mode
  // is.
  if (tie) {
    card.head = QueltLoc::Get(mine ? "dialogues.shared.tieYou" : "dialogues.shared.tieHost");
    card.live = mine;
    card.deadline = state_.deadline;
  } else if (mode == Modes::Vote) {
    card.head = QueltLoc::Get("dialogues.shared.vote");
    card.deadline = state_.deadline;
    for (const auto& [reply, people] : by) {
      const int votes = static_cast<int>(people.size());
      const std::string counted = QueltLoc::Plural("dialogues.shared.votes", votes, {votes});
      card.notes[reply] = reply == card.marked ? QueltLoc::Get("dialogues.shared.yourVote") + " · " + counted : counted;
    }
  } else if (mode == Modes::Agree) {
    size_t most = 0;
    for (const auto& [reply, people] : by) {
      // The size of the largest group that agrees: with four people here and picks A, A, B, the
      // heading gets 2 and 4.
      most = std::max(most, people.size());
      card.notes[reply] = Names(people, people.size());
    }
    card.head = QueltLoc::Plural("dialogues.shared.agree", static_cast<int>(here.size()), {most, here.size()});
    std::vector<int32_t> missing = here;
    std::erase_if(missing, [&](int32_t actor) { return picks.contains(actor); });
    // One's own missing pick goes first, even if others are missing too. Otherwise at most two
    // names are shown.
    if (std::ranges::find(missing, Me()) != missing.end())  // others see their name
      card.corner = QueltLoc::Get("dialogues.shared.waitingForYou");
    else if (!missing.empty())
      card.corner = QueltLoc::Get("dialogues.shared.waitingFor", {Names(missing, 2)});
  } else if (mode == Modes::Discuss) {
    card.head = QueltLoc::Get(mine ? "dialogues.shared.youDecide" : "dialogues.shared.preferences");
    if (!mine) card.corner = QueltLoc::Get("dialogues.shared.decides", {chooser});
    for (auto& [reply, people] : by) {
      // The picks are preferences for the chooser to see, so the chooser's own is taken out. A
      // reply that only they picked then has no people left, and gets no note.
      std::erase(people, state_.chooser);
      if (!people.empty()) card.notes[reply] = Names(people, people.size());
    }
  } else {
    card.live = mine;
    card.head = QueltLoc::Get("dialogues.play.yourReply");
    if (mode == Modes::Turns) {
      // Shows up to four people in the order of Present, whoever's turn it is; the heading tells
      // whose.
      card.corner = Names(here, 4, " › ");
      card.head =
          mine ? QueltLoc::Get("dialogues.shared.yourTurn") : QueltLoc::Get("dialogues.shared.turnOf", {chooser});
    } else if (mine) {
      // Only in Roles is the step looked up. If its speaker isn't a player's role, the heading set
      // above stays.
      const DialogueNode* node = mode == Modes::Roles ? def_->Node(state_.node) : nullptr;
      const DialogueSpeaker* speaker = node ? def_->Speaker(node->speaker) : nullptr;
      if (speaker && speaker->kind == DialogueSpeaker::PlayerRole)
        card.head = QueltLoc::Get("dialogues.shared.youAre", {speaker->Name()});
    } else {
      // In Host the heading does without a name; the other modes name the chooser.
      card.head = mode == Modes::Host ? QueltLoc::Get("dialogues.shared.hostChoosing")
                                      : QueltLoc::Get("dialogues.shared.choosing", {chooser});
    }
  }
  return card;
}

}  // namespace Quelt::Creator
