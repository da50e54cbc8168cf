#pragma once
#include <cstdint>
#include <string>

inline constexpr size_t LargestPage = 8 << 20;  // bytes of events in one answer

class Backend;
class Database;
class RoomTable;
class Storage;
struct Call;

void AddSessions(Backend& backend);   // what people do in rooms, for reports
void AddResults(Backend& backend);    // the same by what it is about: the answers to a quiz in all its sessions
void AddNotebooks(Backend& backend);  // what they find and note there
void AddReadings(Backend& backend);   // how far they read its documents

// Somebody has left a room and had these values there; none once he is back. Reports need them: what those say who stay
// may be some seconds old.
void KeepWhatWasLeft(Storage& storage, const std::string& room, int64_t person, const RoomTable& values);

// The session that the first part of a route names, for other features that keep something with it. These throw a
// Refusal where the asker may not.
struct SessionPlace {
  std::string id;
  int64_t scene = 0;
  bool leads = false;  // the asker leads it, and sees what everybody does
};
SessionPlace SessionToAddTo(const Call& call, Database& database);  // for those who take part
SessionPlace SessionToRead(const Call& call, Database& database);   // for them, and for those who lead it
// Whether the asker leads a session: hosts of its scene, its makers, and those who are hosts there by their role.
// Without a session: whether they lead the one of the scene that they are in.
bool LeadsSession(const Call& call, Database& database, int64_t scene, const std::string& session);
