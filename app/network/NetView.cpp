/*
 * Gives a node its view on first use, keeps a list of the living nodes, and sends remembered calls
 * to the room or, outside one, runs them here.
 */
#include "app/network/NetView.h"

#include "app/network/Multiplayer.h"
#include "base/PerRun.h"

namespace {
PerRun<std::vector<NetView*>> views;
}

RoomView& NetView::view() const {
  if (!view_) view_ = Make<RoomView>(Multiplayer::Client());
  return *view_;
}

void NetView::Keep(std::string_view name, RoomList arguments) {
  KeepSince(Multiplayer::Client().Now(), name, std::move(arguments));
}

void NetView::KeepSince(uint64_t saidAt, std::string_view name, RoomList arguments) {
  if (!id() || !Multiplayer::InRoom()) {
    // Runs before the arguments are moved into the queue below. Without a number the call is run
    // here but not queued.
    view().calls.Run(name, arguments, {.view = &view()});
    if (id()) view().CallWhenBack(name, std::move(arguments), saidAt);
    return;
  }
  view().ForgetCalls(name, saidAt);
  view().Send(CallTo::EveryoneInOrderKept, 0, name, std::move(arguments));
}

void NetView::OnCreate() { views->push_back(this); }

void NetView::OnDestroy() {
  std::erase(views.Get(), this);
  view_ = nullptr;
}

std::vector<NetView*> NetView::All() { return views; }

NetView* NetView::Find(int32_t id) {
  auto found = std::ranges::find(views.Get(), id, &NetView::id);
  return id == 0 || found == views->end() ? nullptr : *found;
}
