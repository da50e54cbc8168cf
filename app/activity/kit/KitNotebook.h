#pragma once
#include "base/Event.h"
#include "base/Only.h"
#include "base/Task.h"
#include "engine/scene/Component.h"
#include "rooms/RoomPlayer.h"
#include "rooms/notebooks/Notebook.h"

namespace Quelt::Creator {

// The notebook of the player here, and its way to the backend and to all who share it. Each change goes out at once;
// what can't is kept by the Outbox, and a notebook that was left still gets what was written in it.
class KitNotebook final : public Component {
 public:
  static const Notebook& Now();
  static bool IsRead();  // what was found earlier is there
  static Notebook& Edit();
  static void Share(const Notebook& change);  // which was just made in the notebook

  // Where a notebook is kept: "session/owner", or "scene/account" for one that goes on with the next session.
  struct Place {
    std::string room, session, owner;
    bool kept = false;
    bool operator==(const Place&) const = default;
    std::string Name() const;
    std::string Route() const;
    bool IsKnown() const { return kept || !session.empty(); }  // the session has an id
    bool IsSameBook(const Place& later) const { return room == later.room && owner == later.owner; }
  };
  static Place PlaceNow();
  // A photo is ready a moment after it was taken: another notebook may be open by then.
  static void SharePhoto(const Place& place, const NotePhoto& photo, std::string jpeg);
  // That of another person or team, for hosts. None if it can't be had.
  static Task<std::optional<Notebook>> Read(std::string owner);

  static void Boot();
  void OnCreate() override;
  void OnFrame() override;

 private:
  struct Shared {
    std::string owner;
    Notebook add;
    FIELDS(owner, add)
  };
  struct News {
    std::string place;
    Notebook change;
    FIELDS(place, change)
  };
  static std::string RouteToWrite(const Place& place);
  static Task<> SendPicture(std::string route, std::string photo, std::string jpeg);
  void LookAgain();
  void Follow(const Place& place);
  void LoseClues();
  Task<> Load(Place place);
  void Send(const Notebook& change);
  Task<> SendSafely(Notebook change, std::string route);
  static Notebook OnTheWay();
  void TakeUp();  // what the player's last program noted just before it ended
  void HearRefused(const std::string& route);
  void HearTeam(RoomPlayer* by, const Shared& shared);
  void HearDevice(const News& news);
  static void Take(const Notebook& change);
  static void Publish();

  static inline Only<KitNotebook> instance_;
  std::optional<Place> place_;
  bool look_ = true, loaded_ = false, loading_ = false;
  double loadAt_ = 0, refusalTold_ = -100;
  int failures_ = 0, sending_ = 0;
};

}  // namespace Quelt::Creator
