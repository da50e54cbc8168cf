#pragma once
#include "app/backend/records/SceneDocument.h"
#include "base/Event.h"
#include "base/Only.h"
#include "base/Task.h"
#include "engine/scene/Component.h"

class RoomTable;
struct SaveJob;

// Writes what the makers of a space have put there to the backend. First it reads what is saved, so that only what was
// changed is sent, in batches: what others have saved meanwhile stays.
class SceneSaver final : public Component {
 public:
  static constexpr int MaxRetries = 3;
  static constexpr double AutoSaveSeconds = 120, MostWaitForHands = 30;
  static inline Only<SceneSaver> Instance;
  static inline PerRun<Event<>> SceneSaved;  // all of it

  bool isSaving() const { return saving_; }
  static Task<> WhenFree();  // nothing is being saved, or the room was left
  // Whether all of it is saved. The person reads what came of it.
  Task<bool> SaveNow(bool automatically = false) { return Save(automatically, false); }
  // For what says itself that it is done: only a failure is told. Also what came after a save began that still runs.
  Task<bool> SaveLatest();
  // The same for what is kept without anybody's word. Where others have saved another change of the same thing, it
  // waits until somebody says what counts. `again`: people know already that it has failed.
  Task<bool> SaveQuietly(bool again) { return Save(true, true, again); }

  // For everybody in the room: what isn't saved goes, and what others have saved elsewhere comes. It can be undone.
  Task<bool> LoadSaved();

  // Somebody who isn't in this room has saved something, and the room follows. `details`: what is saved now.
  void UseOthersSave(TP details);
  // Brings what others have saved elsewhere into this room. What was changed here and isn't saved yet stays.
  Task<bool> TakeOverSaved();

  bool AutoSaves() const { return autoSaves_; }
  void OnSetAutoSave(bool on);

  static bool BlocksSaving();  // in the room where everybody tries things out

  void OnCreate() override;
  void OnFrame() override;

 private:
  Task<bool> Save(bool automatically, bool isPart, bool wasTold = false);
  Task<> Save(std::shared_ptr<SaveJob> job);
  static Task<> TakeTurn();  // among those in the room who save
  static void GiveTurn();
  Task<bool> ReadFirst(std::shared_ptr<SaveJob> job);
  Task<> Merge(std::shared_ptr<SaveJob> job, std::shared_ptr<const TP> before);
  Task<Reading<TP>> Send(std::string route, Json request, int timeout, std::shared_ptr<SaveJob> job);
  void Say(const SaveJob& job);
  void SetSaving(bool saving, bool quietly = false);
  void TellRoom();
  void TellRoomSoon();
  void HearRoom(const RoomTable& changes);
  Task<> ReadAgain();

  bool saving_ = false, quietly_ = false, autoSaves_ = false, readAgain_ = false;
  int reads_ = 0;
  double nextAutoSave_ = 0, toldAt_ = 0;
  bool tells_ = false;  // the room, soon
  std::string said_;    // to the room, of our last save
};
