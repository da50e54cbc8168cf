#include "app/network/Multiplayer.h"

#include "app/backend/client/Online.h"
#include "base/PerRun.h"
#include "engine/scene/Application.h"
#include "engine/scene/Loop.h"

namespace {

struct Line final : Object {
  Line() {
    client->streamsWithPump = false;
    Loop::Now().network.Listen(this, &Line::Hear);
    Loop::Now().beforeCanvases.Listen(this, &Line::Speak);
    Application::Now().ending.Listen(this, &Line::End);
  }
  void Hear() {
    client->Pump();
    voice->Pump();
  }
  void Speak() {
    if (client->StreamsDue()) client->WriteStreams();
    client->Flush();
  }
  // People who close the program are gone at once; places are kept only for those whose line drops.
  void End() {
    client->Leave();
    client->Disconnect();
  }
  Own<RoomClient> client = Make<RoomClient>(Online::Way());
  Own<VoiceClient> voice = Make<VoiceClient>(Online::Way(), *client);
};
PerRun<Own<Line>> line;

Line& TheLine() {
  Online::Way();  // begins first, so that it ends after the client, which says goodbye through it
  if (!line.Get()) line = Make<Line>();
  return *line.Get();
}

}  // namespace

RoomClient& Multiplayer::Client() { return *TheLine().client; }
VoiceClient& Multiplayer::Voice() { return *TheLine().voice; }

std::string Multiplayer::Address() {
  const std::string& address = Online::Backend().address;
  return address.starts_with("http") ? "ws" + address.substr(4) : address;
}
