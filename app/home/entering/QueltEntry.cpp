/*
 * Opens and closes an entry: Begin puts up the cover and adds a LoadingManager to a host among the
 * kept scenes, and Done destroys that host. IsEntering stands between the two and turns a second
 * Begin away. Outside a room, unsaved work is asked about first, and Begin then runs again from
 * BeginOnceAsked.
 */
#include "app/home/entering/QueltEntry.h"

#include "app/backend/session/SceneData.h"
#include "app/home/entering/LoadingManager.h"
#include "app/home/entering/QueltLoadingHome.h"
#include "app/interface/cover/QueltEntryClock.h"
#include "app/interface/cover/QueltLoadingCover.h"
#include "app/network/Multiplayer.h"
#include "app/network/UnsavedWork.h"
#include "base/Task.h"
#include "engine/scene/Scene.h"

using Quelt::UI::QueltLoadingCover;

namespace {

// The home screen takes its half-filled forms along.
PerRun<bool> mayTakeThem;
Task<> BeginOnceAsked() {
  if (!co_await UnsavedWork::MayGo()) co_return (*Quelt::UI::QueltLoadingHome::Stays)();
  // True just for this one call, so that Begin does not ask again and a later entry is asked anew.
  mayTakeThem = true;
  QueltEntry::Begin();
  mayTakeThem = false;
}

}  // namespace

void QueltEntry::Begin() {
  if (IsEntering.Get()) return;
  if (!*mayTakeThem && !Multiplayer::InRoom() && UnsavedWork::Count()) return BeginOnceAsked().Forget();
  IsEntering = true;
  (*Began)();
  SceneData* chosen = SceneData::instance.Get();
  QueltEntryClock::Continue(chosen ? "entering " + chosen->sceneName + " (" + chosen->SceneToLoadName + ")"
                                   : "entering a world");
  QueltLoadingCover::Show("loading.checkingFiles");
  QueltLoadingCover::SetCounting(false);
  if (!entryHost.Get()) entryHost = Scenes::Kept().Add(std::string(HostName));
  if (auto* kept = entryHost.Get()->Get<LoadingManager>())
    kept->startLoadingWindow();
  else
    entryHost.Get()->Add<LoadingManager>();
}

void QueltEntry::Done() {
  // Takes the LoadingManager along, so the next Begin starts with a fresh one.
  if (Node* host = entryHost.Get()) DestroyNow(*host);
  IsEntering = false;
}

void QueltEntry::Abandon() {
  QueltEntryClock::End("entry abandoned");
  Done();
  QueltLoadingCover::Hide();
}
