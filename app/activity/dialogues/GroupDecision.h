#pragma once
#include <functional>

#include "app/activity/dialogues/SharedState.h"

namespace Quelt::Creator {

// How a group decides: who may pick for it, and what comes of the picks. The people here are those whose line is up:
// nobody waits for the others.
class GroupDecision {
 public:
  static constexpr float VoteSeconds = 10, AgreeSeconds = 30, TieSeconds = 20;
  using Picks = std::map<int32_t, std::string>;  // replies by person
  GroupDecision(const SharedState& state, std::vector<int32_t> here, std::function<bool(int32_t)> isHost)
      : state_(state), here_(std::move(here)), isHost_(std::move(isHost)) {}

  static float SecondsFor(std::string_view mode);     // 0: as long as they like
  int32_t Chooser(const DialogueNode& choice) const;  // 0: the group decides
  int32_t FirstHost() const;                          // 0: none is here

  struct Result {
    std::string reply;
    int32_t by = 0;
    std::vector<std::string> tied;  // instead: a host has to choose among these
  };
  // None as long as it isn't decided.
  std::optional<Result> Decide(const Picks& picks, bool timeIsUp) const;

 private:
  bool IsHere(int32_t actor) const { return std::ranges::find(here_, actor) != here_.end(); }
  int32_t Starting() const;
  Result Settle(const Picks& counted) const;
  const SharedState& state_;
  std::vector<int32_t> here_;
  std::function<bool(int32_t)> isHost_;
};

}  // namespace Quelt::Creator
