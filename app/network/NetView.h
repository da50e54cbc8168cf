#pragma once
#include "engine/scene/Node.h"
#include "rooms/RoomView.h"

// Makes a node one that the whole room knows, by the number of its view.
class NetView final : public Component {
 public:
  NetView() = default;
  NetView(const NetView& other) : Component(other) {}  // a copy is another one
  RoomView& view() const;
  int32_t id() const { return view_ ? view_->id() : 0; }
  bool IsMine() const { return view_ && view_->IsMine(); }
  // Tells everybody. Of what it was told by this name, who comes later hears the last alone. Outside a room: only here,
  // until the line is back.
  template <class... Args>
  void Keep(std::string_view name, const Args&... args) {
    Keep(name, RoomList{RoomValue(args)...});
  }
  void Keep(std::string_view name, RoomList arguments);
  // The same of what was said a moment ago: if somebody has said something newer, that stays.
  void KeepSince(uint64_t saidAt, std::string_view name, RoomList arguments);
  static NetView* Find(int32_t id);  // none if nobody here has this number
  static std::vector<NetView*> All();

  void OnCreate() override;
  void OnDestroy() override;

 private:
  mutable Own<RoomView> view_;
};

// Told once to a node that was put into the room, here or by somebody else, with what came along.
struct SpawnHandler {
  virtual ~SpawnHandler() = default;
  virtual void OnSpawned(NetView& view) = 0;
  // The line dropped before the room heard of it. It is told now, unless the answer is false: then it ends here too.
  virtual bool OnUnheard() { return true; }
};
