#pragma once
#include <gtest/gtest.h>

#include "service/rooms/RoomServer.h"
#include "tests/support/rooms/Guest.h"

// For tests of the rooms themselves: everybody may say everything.
inline const Rights& Anything() {
  static const Rights rights{{Rights::Event, "0-255", Rights::All}, {Rights::Call, "*", Rights::All},
                             {Rights::Request, "*", Rights::All},   {Rights::Notice, "*", Rights::All},
                             {Rights::RoomInfo, "*", Rights::All},  {Rights::PlayerInfo, "*", Rights::All}};
  return rights;
}

// A service that has rooms alone. A ticket is good when it begins with "for ", and belongs to who follows.
class House {
 public:
  explicit House(std::filesystem::path folder, int port = 0, const Rights& table = Anything())
      : rooms{[](std::string_view ticket) {
                return ticket.starts_with("for ") ? std::string(ticket.substr(4)) : std::string();
              },
              [this](const std::string& user, int64_t scene) { return rights(user, scene); }, table} {
    rooms.Open(folder);
    rooms.Serve(server);
    EXPECT_EQ("", server.Open({.port = port, .folder = folder, .plain = true}));
  }
  ~House() {
    server.Close();
    rooms.Close();
  }
  std::string url() const { return "ws://127.0.0.1:" + std::to_string(server.port()); }

  RoomServer::AskRights rights = [](const std::string&, int64_t) { return RoomRights(); };
  RoomServer rooms;
  Server server{[](const HttpRequest&) { return HttpResponse{.status = 404}; }};
};

// People in a house of their own, whose folder goes with it.
class HouseTest : public testing::Test {
 protected:
  void SetUp() override {
    std::string name = testing::TempDir() + "quelt-house-XXXXXX";
    folder_ = mkdtemp(name.data());
    house_ = std::make_unique<House>(folder_, 0, table());
  }
  void TearDown() override {
    guests_.all.clear();
    house_.reset();
    remove_all(folder_);
  }

  virtual const Rights& table() const { return Anything(); }

  std::filesystem::path folder_;
  std::unique_ptr<House> house_;
  Guests guests_;
};
