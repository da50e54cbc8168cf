#pragma once
#include <map>

#include "app/blocks/language/PageDocument.h"
#include "base/Only.h"
#include "base/Task.h"
#include "engine/scene/Component.h"
#include "rooms/RoomClient.h"

// Brings a page as the people of the room have it now, saved or not, and gives ours to those who ask.
class PageSnapshots final : public Component {
 public:
  static inline Only<PageSnapshots> Instance;
  using Page = std::optional<UnifiedPageDocument>;
  Task<Page> RequestLiveSnapshot(std::string pageId);  // none if nobody answers

  void OnCreate() override;
  void OnFrame() override;

 private:
  using Pieces = std::vector<std::optional<std::string>>;
  struct Request {
    std::vector<int32_t> asked;
    std::map<std::string, Pieces> answers;  // by transfer: several people may answer
    double until = 0;
    TaskSource<Page> page;
  };
  void OnEvent(const RoomEvent& event);
  void Answer(const std::string& json, int32_t actor);
  void TakePiece(const RoomList& piece, int32_t actor);
  std::map<std::string, Request> requests_;
};
