#pragma once
#include <cstdint>
#include <string>

class Backend;
class RoomTable;
class Storage;

void AddSessions(Backend& backend);  // what people do in rooms, for reports
void AddResults(Backend& backend);   // the same by what it is about: the answers to a quiz in all its sessions

// Somebody has left a room and had these values there; none once he is back. Reports need them: what those say who stay
// may be some seconds old.
void KeepWhatWasLeft(Storage& storage, const std::string& room, int64_t person, const RoomTable& values);
