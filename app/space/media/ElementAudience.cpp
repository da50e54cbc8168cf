// Who hears it when an element's film or sound starts, stops or moves.
#include "app/network/Multiplayer.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/media/QueltElementTraits.h"

void RuntimeMadeObject::TellMedia(std::string_view call, RoomValue value, Hearers hearers) {
  if (!pv) return;
  auto* media = node().Get<QueltElementTraits>();
  std::string_view audience = media ? std::string_view(media->Props.audience) : "room";
  RoomClient& client = Multiplayer::Client();
  RoomView& view = pv->view();
  const bool alone = !view.id() || (audience == "me" && hearers != Hearers::Room);
  if (alone || !client.room()) {
    view.calls.Run(call, {value}, {&client.me(), static_cast<uint64_t>(client.Seconds() * 1000), &view});
    if (!alone) view.CallWhenBack(call, {value});
    return;
  }
  if (audience == "later") return pv->Keep(call, value);
  view.ForgetCalls(call);  // it may have been for them before
  view.Call(CallTo::Everyone, call, value);
}

void RuntimeMadeObject::TellPlaying(bool playing, Hearers hearers) {
  auto* media = node().Get<QueltElementTraits>();
  const bool others = pv && pv->id() && media && (hearers == Hearers::Room || media->Props.audience != "me");
  std::optional<double> pausedAt = others && !playing ? media->TryPlace() : std::nullopt;
  // Latecomers count from the last time that the room heard of. Without a line, the others begin later, but where it
  // began here.
  if (others && playing && media->BeginsAnew())
    TellMedia("RPC_Set_Media_Time", 0.0f, hearers);
  else if (others && playing && !Multiplayer::InRoom())
    TellMedia("RPC_Set_Media_Time", static_cast<float>(media->IsAtAnEnd() ? 0 : media->Position()), hearers);
  TellMedia("RPC_Set_Media_Playing", playing, hearers);
  // Each device was a little further or less far.
  if (pausedAt) TellMedia("RPC_Set_Media_Time", static_cast<float>(*pausedAt), hearers);
}

void RuntimeMadeObject::SetMediaPlaying(bool playing) { TellPlaying(playing, Hearers::AsItsPropertiesSay); }
void RuntimeMadeObject::SetMediaTime(float seconds) {
  TellMedia("RPC_Set_Media_Time", seconds, Hearers::AsItsPropertiesSay);
}
void RuntimeMadeObject::SetMediaPlayingForRoom(bool playing) { TellPlaying(playing, Hearers::Room); }
void RuntimeMadeObject::SetMediaTimeForRoom(float seconds) { TellMedia("RPC_Set_Media_Time", seconds, Hearers::Room); }

void RuntimeMadeObject::RPC_Set_Media_Playing(bool playing, const SentBy& by) {
  auto* media = node().Get<QueltElementTraits>();
  if (!media) return;
  if (!playing && media->WasStopped(by.seconds())) return media->StopHere();
  media->Run(playing);
  if (playing) media->CatchUp(by.seconds());
}

void RuntimeMadeObject::RPC_Set_Media_Time(float seconds, const SentBy& by) {
  if (auto* media = node().Get<QueltElementTraits>()) media->Anchor(seconds, by.seconds());
}
