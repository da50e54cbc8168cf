/*
 * Keeps each person's latest questions and answers under one lock. MayAsk sets the pace, and
 * forgets everybody who hasn't asked for 120 seconds, with their answers. Note adds an answer, and
 * Take looks for a fresh one that fits both the question and the words said, and removes it.
 */
#include "service/routing/GivenAnswers.h"

#include "rooms/bot/BotAnswer.h"
#include "rooms/net/NetLoop.h"

bool GivenAnswers::MayAsk(int64_t person) {
  constexpr double InARow = 5;  // more than one may write: short questions are soon answered
  const double now = NetLoop::Now();
  std::lock_guard asking(lock_);
  std::erase_if(askers_, [&](const auto& one) { return now - one.second.last > Seconds; });
  Asker& asker = askers_[person];
  asker.last = now;
  return asker.pace.Take(now, InARow);
}

void GivenAnswers::Note(int64_t person, std::string question, std::string answer) {
  std::lock_guard noting(lock_);
  std::deque<Given>& given = askers_[person].given;
  given.push_back({std::move(question), std::move(answer), NetLoop::Now()});
  // The oldest goes when a ninth comes in.
  if (given.size() > Most) given.pop_front();
}

bool GivenAnswers::Take(int64_t person, std::string_view question, std::string_view said) {
  std::lock_guard taking(lock_);
  const auto asker = askers_.find(person);
  if (asker == askers_.end()) return false;
  std::deque<Given>& all = asker->second.given;
  for (auto one = all.begin(); one != all.end(); ++one) {
    if (NetLoop::Now() - one->at > Seconds || one->question != question || !BotAnswer::MayEndAs(one->answer, said))
      continue;
    all.erase(one);
    return true;
  }
  return false;
}
