#pragma once
#include <memory>

#include "app/backend/records/Spaces.h"
#include "app/home/lists/QueltSpaceScene.h"
#include "app/making/sharing/DeepLinkRequest.h"
#include "base/Event.h"
#include "base/Only.h"
#include "base/PerRun.h"
#include "base/Task.h"
#include "engine/scene/Component.h"

// Leads people to where a link points: waits until they are signed in and free, looks whether it exists, asks whether
// to go there, and leaves the room that they are in. A newer link takes the place of the one before.
class DeepLinkRouter final : public Component {
 public:
  static constexpr float ReturnHomeTimeoutSeconds = 60, HomeReadyTimeoutSeconds = 20, DescriptionWaitSeconds = 6;
  static DeepLinkRouter& Instance();
  static void Submit(const std::string& text);
  void Submit(DeepLinkRequest request);
  // Why nobody was led there. Empty: they are there already.
  static inline PerRun<Event<const std::string&>> NotLed;

 private:
  using Request = std::shared_ptr<DeepLinkRequest>;
  struct Target {
    std::string name, picture, description;
    std::optional<TPMinified> scene;
    Own<QueltSpaceScene> space;
    void UseSpace(QueltSpaceScene& found);
  };
  Task<> Pump();
  Task<> Handle(Request request);
  Task<bool> Ready(Request request);
  Task<std::optional<Target>> FindSpace(Request request);
  Task<std::optional<Target>> FindScene(Request request);
  static Task<std::string> FetchSpaces(bool again);  // answers what went wrong
  bool RunsHere(const Request& request, const QueltSpaceScene& space);
  Task<bool> Agrees(Request request, Target target);
  Task<> Go(Request request, Target target);
  Task<bool> Until(Request request, bool (*holds)(), float seconds);
  void Reject(const Request& request, std::string_view titleKey, const std::string& message);
  bool Wanted(const Request& request) const { return pending_ == request; }
  static inline Only<DeepLinkRouter> instance_;
  Request pending_;
  bool busy_ = false;
};
