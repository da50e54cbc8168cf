#include "engine/scene/Pace.h"

#include <algorithm>
#include <chrono>
#include <thread>

#include "engine/scene/Application.h"

namespace {

constexpr double Calm = 0.25;              // seconds without news after which frames come more seldom
constexpr double RestingFrame = 1 / 30.0;  // often enough for rooms and voices

double Now() { return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count(); }

}  // namespace

Pace::Pace(double screenRate) : frame_(1 / std::clamp(screenRate, 20.0, 500.0)), begun_(Now()), newsAt_(begun_) {}

void Pace::Rest(bool news, const std::function<void(double seconds)>& waitForInput) {
  constexpr double Shortest = 0.001;  // a screen that sets the pace itself has waited already
  const bool seen = Application::Now().seen;
  double now = Now();
  if (news) newsAt_ = now;
  if (double left = begun_ + frame_ - now; left > Shortest) {
    std::this_thread::sleep_for(std::chrono::duration<double>(left));
    now = Now();
  }
  const bool resting = !seen || now - newsAt_ > Calm;
  if (double left = begun_ + RestingFrame - now; resting && left > Shortest) waitForInput(left);
  begun_ = Now();
}
