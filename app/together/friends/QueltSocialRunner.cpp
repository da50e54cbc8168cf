/*
 * Polls the sign-in key each frame and turns it into the events that friend lists follow:
 * SignedInChanged, Read and Swept. Reads start from a timer, a new connection, a change of
 * language or a return of focus, and ReadNow sets the timer anew for each.
 */
#include "app/together/friends/QueltSocialRunner.h"

#include "app/backend/client/QueltRealtime.h"
#include "app/home/start/LoginManager.h"
#include "app/interface/kit/QueltLoc.h"
#include "engine/scene/Application.h"
#include "engine/scene/Clock.h"

namespace Quelt::Social {

using Realtime::QueltRealtime;

void QueltSocialRunner::OnCreate() {
  Instance = this;
  QueltRealtime::Connected->Listen(this, &QueltSocialRunner::ReadNow);
  UI::QueltLoc::Changed().Listen(this, &QueltSocialRunner::ReadNow);  // the first scenes have a name in each language
  Application::Now().focusChanged.Listen(this, &QueltSocialRunner::OnFocus);
}

void QueltSocialRunner::ReadNow() {
  if (!SignedIn()) return;
  lastRead_ = Clock::RealTime();
  nextRead_ = lastRead_ + WhileOffline;
  (*Read)();
}

void QueltSocialRunner::OnFocus(bool focused) {
  if (focused && Clock::RealTime() - lastRead_ > OnReturn) ReadNow();
}

void QueltSocialRunner::OnFrame() {
  const double now = Clock::RealTime();
  const bool before = SignedIn();
  if (*LogoutManager::SigningOut)
    key_.clear();
  else
    key_ = QueltRealtime::SignedIn();
  if (SignedIn() != before) {  // a new key of the same sign-in changes nothing
    // Raised before the event, so that listeners starting a read already get the new number.
    // Signing out counts as well.
    ++session_;
    nextRead_ = now + FirstRead;
    lastRead_ = -999;
    (*SignedInChanged)();
  }
  if (!SignedIn()) return;
  if (now >= nextRead_) {
    // A negative lastRead_ means nothing was read since the sign-in, so the first read happens
    // even while online.
    if (QueltRealtime::IsOnline() && lastRead_ > 0)
      nextRead_ = now + WhileOffline;  // what happens is told
    else
      ReadNow();
  }
  if (now < nextSweep_) return;
  nextSweep_ = now + SweepEvery;
  (*Swept)();
}

}  // namespace Quelt::Social
