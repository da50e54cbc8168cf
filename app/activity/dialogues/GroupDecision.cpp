/*
 * Works out who picks for a group, and whether the picks so far settle its choice. Chooser derives
 * one person, or 0 for everybody, from the mode and the people here. Decide doesn't call it but
 * reads state_.chooser, so that has to be set before. Neither changes the state: the caller gets a
 * result with a reply, or with tied replies that a host has to choose among.
 */
#include "app/activity/dialogues/GroupDecision.h"

#include "base/Random.h"

namespace Quelt::Creator {

using Modes = DialogueModes;

static std::string ByChance(const std::vector<std::string>& replies) {
  return replies.empty() ? std::string()
                         : replies[static_cast<size_t>(Random::Shared().Below(static_cast<int>(replies.size())))];
}

float GroupDecision::SecondsFor(std::string_view mode) {
  return mode == Modes::Vote ? VoteSeconds : mode == Modes::Agree ? AgreeSeconds : 0;
}

int32_t GroupDecision::Starting() const {
  return IsHere(state_.starter) ? state_.starter : here_.empty() ? 0 : here_.front();
}

int32_t GroupDecision::FirstHost() const {
  const auto found = std::ranges::find_if(here_, isHost_);
  return found == here_.end() ? 0 : *found;
}

int32_t GroupDecision::Chooser(const DialogueNode& choice) const {
  const std::string& mode = state_.mode;
  if (mode == Modes::Vote || mode == Modes::Agree) return 0;
  // The turn may count on past the number of people: with three here, turn 4 is index 1, the
  // second person.
  if (mode == Modes::Turns && !here_.empty()) return here_[static_cast<size_t>(state_.turn) % here_.size()];
  // A role that nobody here plays falls through to the host, and without a host to whoever
  // started.
  if (mode == Modes::Roles) {
    const auto role = state_.roles.find(choice.speaker);
    if (role != state_.roles.end() && IsHere(role->second)) return role->second;
  }
  if (mode == Modes::Host || mode == Modes::Roles) {
    if (const int32_t host = FirstHost()) return host;
    return Starting();
  }
  return IsHere(state_.picker) ? state_.picker : Starting();
}

std::optional<GroupDecision::Result> GroupDecision::Decide(const Picks& picks, bool timeIsUp) const {
  Picks counted;
  for (const auto& [actor, reply] : picks) {
    // Drops picks of people who left and of replies that aren't offered, so the count below
    // compares like with like.
    if (IsHere(actor) && std::ranges::find(state_.offered, reply) != state_.offered.end()) counted[actor] = reply;
  }
  if (state_.chooser) {
    const auto pick = counted.find(state_.chooser);
    if (pick != counted.end()) return Result{pick->second, state_.chooser};
    // A single chooser is waited for without limit. Only in a tie does time run out, and then
    // chance decides and `by` stays 0.
    const bool unbroken = timeIsUp && state_.phase == SharedState::Tie;
    return unbroken ? std::optional(Result{ByChance(state_.offered)}) : std::nullopt;
  }
  const bool all = !here_.empty() && counted.size() >= here_.size();
  if (state_.mode == Modes::Agree && all) {
    const std::string& first = counted.begin()->second;
    if (std::ranges::all_of(counted, [&](const auto& pick) { return pick.second == first; })) return Result{first};
  }
  // In Agree, differing picks keep the choice open until time is up, and then count as votes.
  // Other modes settle once everybody here has picked.
  if (timeIsUp || (state_.mode != Modes::Agree && all)) return Settle(counted);
  return std::nullopt;
}

// The most votes win. Of several, a host chooses, or chance.
GroupDecision::Result GroupDecision::Settle(const Picks& counted) const {
  if (counted.empty()) return {ByChance(state_.offered)};
  const auto votes = [&](const std::string& reply) {
    return std::ranges::count_if(counted, [&](const auto& pick) { return pick.second == reply; });
  };
  std::vector<std::string> best;
  // With votes A 1, B 2, C 2, A goes in first, B clears it, and C joins B.
  for (const std::string& reply : state_.offered) {
    if (!best.empty() && votes(reply) < votes(best.front())) continue;
    if (!best.empty() && votes(reply) > votes(best.front())) best.clear();
    best.push_back(reply);
  }
  if (best.size() > 1 && FirstHost()) return {.tied = std::move(best)};
  return {ByChance(best)};
}

}  // namespace Quelt::Creator
