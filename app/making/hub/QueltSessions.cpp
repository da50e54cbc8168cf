#include "app/making/hub/QueltSessions.h"

#include "app/backend/client/ApiConnection.h"
#include "app/backend/session/UserData.h"
#include "app/making/hub/HubRoom.h"
#include "app/making/hub/QueltCreatorNet.h"
#include "base/Dates.h"
#include "base/Log.h"
#include "base/Numbers.h"
#include "base/Only.h"
#include "base/Random.h"
#include "base/Text.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"

namespace Quelt::Creator {

namespace {

Only<QueltSessions> live;

// "0123…" with its hyphens.
std::string NewId() {
  std::string id = Secure::HexId();
  for (size_t at : {8, 13, 18, 23}) id.insert(at, "-");
  return id;
}

}  // namespace

int QueltSessions::SceneOf(std::string_view room) {
  if (!room.starts_with("scene-")) return 0;
  return static_cast<int>(Numbers::ParseLong(Text::Split(room, "-")[1]).value_or(0));
}

void QueltSessions::Record(const Happening& happening) {
  JoinedRoom* room = HubRoom::Now().Here();
  if (!room || SceneOf(room->name) < 1) return;
  Kept kept{room->name, NewId(), Json::object()};
  kept.event = {{"eid", kept.id},       {"at", Dates::Utc(Dates::Now(), 3)},
                {"sys", happening.sys}, {"type", happening.type},
                {"ref", happening.ref}, {"ver", happening.ver},
                {"run", happening.run}, {"data", happening.data.value_or(Json())}};
  if (happening.anonymous) {
    kept.event["anon"] = true;
  } else {
    if (auto user = Numbers::ParseLong(QueltCreatorNet::AccountOf(nullptr))) kept.event["user"] = *user;
    if (std::string_view team = QueltCreatorNet::Info(QueltCreatorNet::Me(), "tm"); !team.empty())
      kept.event["team"] = team;
  }
  if (!live) live = Scenes::Kept().Add("QueltSessions").Add<QueltSessions>();
  live->waiting_->push_back(std::move(kept));
  live->Wake();
}

void QueltSessions::OnFrame() {
  if (waiting_->empty()) return Rest();
  if (sending_ || Clock::RealTime() < next_) return;
  next_ = Clock::RealTime() + Every;
  Send().Forget();
}

Task<> QueltSessions::Send() {
  struct Sending {
    bool& flag;
    explicit Sending(bool& flag) : flag(flag) { flag = true; }
    ~Sending() { flag = false; }
  } sending(sending_);
  const std::string room = waiting_->front().room;
  std::string& session = (*sessions_)[room];
  if (session.empty()) {
    const int status = co_await Post("/Sessions/open", {{"room", room}, {"sceneId", SceneOf(room)}});
    session = TextOf(PartOf(answer_, "data"), "id");
    if (status == 403 || status == 404) Drop(room);  // it never will
    if (session.empty()) next_ = Clock::RealTime() + RetryAfter;
    if (session.empty()) co_return;
  }
  Json events = Json::array();
  for (const Kept& kept : *waiting_) {
    if (kept.room == room && events.size() < MostAtOnce) events.push_back(kept.event);
  }
  const size_t count = events.size();
  const int status = co_await Post("/Sessions/events/" + session, {{"events", std::move(events)}});
  // What can't be read today can't be read tomorrow.
  if (status != 200 && status != 400 && status != 413) co_return;
  size_t sent = 0;
  std::erase_if(*waiting_, [&](const Kept& kept) { return kept.room == room && sent++ < count; });
}

Task<int> QueltSessions::Post(std::string route, Json body) {
  answer_ = nullptr;
  ApiConnection* api = ApiConnection::Instance.Get();
  if (!api) co_return 0;
  auto answer = co_await api->ApiPostFormDataRaw(route, body, UserData::Instance ? UserData::Instance->token : "");
  if (!answer.error.empty())
    Log::Warning("[Sessions] " + route + ": " + std::to_string(answer.status) + " " + answer.error);
  answer_ = ReadJson(answer.body).OrDefault();
  co_return answer.status;
}

void QueltSessions::Drop(const std::string& room) {
  std::erase_if(*waiting_, [&](const Kept& kept) { return kept.room == room; });
}

}  // namespace Quelt::Creator
