#pragma once
#include "app/activity/kit/QueltKit.h"
#include "engine/scene/Component.h"

namespace Quelt::Creator {

// Lets a thing in a scene react to what the player here finds and notes: built into the scene, with its listeners.
// Nothing in the program uses it now. It stays for scenes whose code builds such things.
class QueltKitEvents final : public Component {
 public:
  Event<RoomPlayer*, const std::string&> onClue;                       // not those of teammates
  Event<RoomPlayer*, const std::string&, const std::string&> onPhoto;  // its id, and what it shows: "char:7,object:9"
  Event<RoomPlayer*, const std::string&> onScan;
  Event<RoomPlayer*> onNote;

  void OnEnable() override;
  void OnDisable() override;

 private:
  void OnAdded(const std::string& clue);
  void OnTaken(const NotePhoto& photo);
  void OnScanned(const std::string& subject, const std::string&) { onScan(QueltCreatorNet::Me(), subject); }
  void OnWritten() { onNote(QueltCreatorNet::Me()); }
};

}  // namespace Quelt::Creator
