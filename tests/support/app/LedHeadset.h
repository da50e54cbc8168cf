/*
 * Runs the program with a headset device while the test plays the hub service that leads it.
 * Orders wait in a queue that poll empties from the front, one a call, and what the program
 * reports lands in plain fields. TestHub is a base, so it is in place as the Service before the
 * stage starts the program, and stays there until the stage is gone.
 */
#pragma once
#include <deque>

#include "app/links/headset/HubHeadsetAgent.h"
#include "app/people/headset/QueltXRSession.h"
#include "headsets/worn/HubBridge.h"
#include "tests/support/app/Wearer.h"

// A hub service whose trainer is the test.
struct TestHub : Quelt::HeadsetHub::HubBridge {
  std::deque<std::string> orders;
  std::optional<std::string> code;
  std::string pairer;
  int viewers = 0;
  Json status;
  std::string last;  // status as it was written
  std::vector<std::string> pictures;
  int64_t time = 0;

  TestHub() { Service = this; }
  ~TestHub() { Service = nullptr; }
  void start() override {}
  std::optional<std::string> poll() override {
    if (orders.empty()) return std::nullopt;
    std::string next = std::move(orders.front());
    orders.pop_front();
    return next;
  }
  std::optional<std::string> pairingCode() override { return code; }
  std::string pairingFor() override { return pairer; }
  int watchers() override { return viewers; }
  void reportStatus(const std::string& json) override { status = *ReadJson(last = json); }
  void pushFrame(std::span<const uint8_t> nv12, int64_t when) override {
    // Copies the bytes, as the span only borrows them from the caller.
    pictures.emplace_back(nv12.begin(), nv12.end());
    time = when;
  }
};

// The program on a headset that a trainer leads, in an empty scene.
struct LedHeadset : TestHub, OrderedHeadset {
  Stage stage{StartQuelt};
  LedHeadset() {
    Scenes::Kept().Add("Device").Add<DeviceManager>();
    Headset::SetDevice(&headset);
    QueltXRSession::Ensure();
    stage.Run(0.3);
  }
  HubHeadsetAgent& agent() { return *HubHeadsetAgent::Instance; }
  void Order(std::string json) {
    orders.push_back(std::move(json));
    stage.Run(0.3);
  }
};
