/*
 * Tracks what was sent to other devices and lets a caller wait until it has been dealt with. Note
 * keeps one entry per kind and receiver, numbered from one rising counter. Answered asks the
 * receivers to confirm up to the latest number, and Hear records their answers in `heard` and
 * drops the entries they cover. now_ holds the bits of the kinds that are still open. A kind must
 * get its bit from Of first, or Note ignores it.
 */
#include "app/network/hub/Unanswered.h"

#include <algorithm>
#include <map>
#include <set>

#include "app/network/Multiplayer.h"
#include "app/network/hub/HubRoom.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "base/Log.h"
#include "engine/scene/Waits.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;

namespace {

constexpr const char *Ask = "hub.ask", *Answer = "hub.answer";
constexpr double Most = 2;                       // seconds
constexpr int32_t TheRoom = 0, WhoDecides = -1;  // in place of an actor

struct Question {
  int64_t number = 0;
  int32_t whom = 0;
  FIELDS(number, whom)
};

struct Waiting {
  Unanswered::Kinds kind = 0;
  int32_t whom = 0;
  int64_t number = 0;
  double at = 0;
  bool asked = false;  // whether it has come
  // What went to the room or the deciding device matters to whoever is asked about; what went to
  // actor 3 only if `to` is 3.
  bool Matters(Unanswered::Kinds kinds, int32_t to) const { return kind & kinds && (whom <= TheRoom || whom == to); }
};

}  // namespace

struct Unanswered::Parts {
  static inline PerRun<std::vector<std::string>> names;
  static inline PerRun<std::vector<Waiting>> all;
  static inline PerRun<int64_t> last{0};
  static inline PerRun<std::map<int32_t, int64_t>> heard;  // up to where each has answered

  // The third name gives 1u << 2, so 4; 0 means unknown.
  static Kinds Find(std::string_view kind) {
    const auto found = std::ranges::find(*names, kind);
    return found == names->end() ? 0 : 1u << (found - names->begin());
  }

  template <class F>
  static void Drop(F ends) {
    std::erase_if(*all, ends);
    // Rebuilt from what is left, because several entries can share a bit.
    now_ = 0;
    for (const Waiting& one : *all) *now_ |= one.kind;
  }

  // They answer once they have done all that they were asked before, and after they have told what came of it.
  static void Reply(RoomPlayer* by, const Question& question) {
    if (by) Net::Notice(Answer, question, by);
  }

  static void Hear(RoomPlayer*, const Question& question) {
    for (const int32_t whom : {question.whom, TheRoom}) {  // each answer comes through the room
      int64_t& upTo = heard.Get()[whom];
      // Never goes back, so a late answer to an older question does no harm.
      upTo = std::max(upTo, question.number);
    }
    Drop([](const Waiting& one) { return one.number <= heard.Get()[one.whom]; });
  }

  // The deciding device gets a request, a player a notice. For the room, or a player who is gone,
  // this device posts the answer to itself, and Hear counts it when it comes back.
  static void Send(const Question& question) {
    if (question.whom == WhoDecides) return Net::Request(Ask, question);
    if (RoomPlayer* player = question.whom == TheRoom ? nullptr : Net::Find(question.whom))
      return Net::Notice(Ask, question, player);
    Multiplayer::Client().post.RaiseTo(Net::Me()->actor, HubRoom::NoticeCode,
                                       RoomList{std::string(Answer), HubMessage::Write(question)});
  }
};

Unanswered::Kinds Unanswered::Of(std::string_view kind) {
  if (const Kinds known = Parts::Find(kind)) return known;
  // Checked before adding, since a 33rd kind would have no bit in the mask.
  Expect(Parts::names->size() < 32, "Too many kinds that scripts wait for");
  Parts::names->emplace_back(kind);
  return 1u << (Parts::names->size() - 1);
}

void Unanswered::Note(std::string_view kind, int32_t whom) {
  const Kinds known = Parts::Find(kind);
  if (!known) return;  // no block builds on it
  auto same =
      std::ranges::find_if(*Parts::all, [&](const Waiting& one) { return one.kind == known && one.whom == whom; });
  if (same == Parts::all->end()) same = Parts::all->insert(same, Waiting{known, whom});
  same->number = ++*Parts::last;
  same->at = HubRoom::Now().flowed();
  // A question sent earlier has a lower number and doesn't cover this one: after an answer to 5,
  // an entry now numbered 6 is still open.
  same->asked = false;
  *now_ |= known;
}

// "quiz.open" counts as "quiz"; a name without a dot is taken whole.
void Unanswered::Asked(std::string_view request) { Note(request.substr(0, request.find('.')), WhoDecides); }
void Unanswered::Called(std::string_view call) { Note(call, TheRoom); }
void Unanswered::Told(std::string_view notice, const RoomPlayer& player) {
  if (!player.inactive) Note(notice.substr(0, notice.find('.')), player.actor);
}

// After so long it has come, or never will.
bool Unanswered::Look(Kinds kinds, int32_t whom) {
  if (!Net::Online()) Parts::all->clear();
  // Runs after the clearing too, as it also brings now_ up to date.
  Parts::Drop([now = HubRoom::Now().flowed()](const Waiting& one) { return now - one.at > Most; });
  return std::ranges::any_of(*Parts::all, [&](const Waiting& one) { return one.Matters(kinds, whom); });
}

Task<> Unanswered::Answered(Kinds kinds, int32_t whom) {
  // Copies, because entries may be dropped or renumbered during the wait.
  std::vector<Waiting> awaited;
  std::set<int32_t> unasked;
  for (Waiting& one : *Parts::all) {
    if (!one.Matters(kinds, whom)) continue;
    awaited.push_back(one);
    // Whoever waits next for the same entry sends no second question, and the set makes it one
    // question per receiver.
    if (!std::exchange(one.asked, true)) unasked.insert(one.whom);
  }
  const int64_t upTo = *Parts::last;
  for (const int32_t other : unasked) Parts::Send({upTo, other});
  const auto isOpen = [](const Waiting& one) { return one.number > Parts::heard.Get()[one.whom]; };
  // An answer that never comes holds the caller up for two seconds at most, plus a frame.
  const double until = HubRoom::Now().flowed() + Most;
  while (Net::Online() && std::ranges::any_of(awaited, isOpen) && HubRoom::Now().flowed() < until) co_await NextFrame();
}

void Unanswered::Boot() {
  // Send asks the deciding device by request and players by notice, so both ways need the same
  // reply.
  Net::OnRequest(Ask, &Parts::Reply, &Net::Anybody);
  Net::OnNotice(Ask, &Parts::Reply, &Net::Anybody);
  Net::OnNotice(Answer, &Parts::Hear, &Net::Anybody);
}

}  // namespace Quelt::Creator
