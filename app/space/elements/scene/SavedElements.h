#pragma once
#include "app/backend/records/SceneDocument.h"
#include "base/Math.h"

// What the record of an element says about placing it.
struct SavedElement {
  std::string prefab;  // the template that everybody makes it from; empty: it can't be placed
  std::string kind;    // what it shows, by the name that goes through the room
  std::string name, link;
  bool extension = true;

  static SavedElement Of(const IQueltRecord& record);
  static std::shared_ptr<IQueltRecord> Read(std::string_view kind, std::string_view json);  // none where there is none
  static std::string Write(const IQueltRecord& record);
  // Links and records as people tell them each other in a room, see rooms/wire/OwnFiles.h.
  static std::string ToRoom(std::string text);
  static std::string FromRoom(const std::string& text);
  bool IsQueued() const;  // it is built in its turn

  static float toFloat(const std::optional<std::string>& figure, float otherwise = 0);
  static Vector3 Position(const ElementPose& pose);
  static Vector3 RoomPosition(const IQueltRecord& record);  // where its element stands
  static Quaternion Rotation(const ElementPose& pose);
  static Vector3 Scale(const IQueltRecord& record);
};
