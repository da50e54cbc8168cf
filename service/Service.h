#pragma once
#include "service/agents/Agents.h"
#include "service/people/Presence.h"
#include "service/push/Lines.h"
#include "service/rooms/RoomServer.h"
#include "service/routing/Backend.h"

// The whole local service: what `quelt-service` runs, and what tests start on a free port with an empty folder.
class Service {
 public:
  struct Settings {
    std::filesystem::path data;
    std::string address = "127.0.0.1";
    int port = 0;        // 0: any that is free
    bool plain = false;  // without TLS
    bool proxy = false;  // see Server::Settings
    // A new folder begins with two people, whose passwords everybody knows, and a furnished space; these two may sign
    // in. Only where nobody else reaches the service, also not through a proxy.
    bool localAccounts = false;
    std::string studioKey, sendmail;  // see Backend
    std::string url;                  // "https://quelt.example.org", where people reach it; empty: where it listens
  };
  Service();
  ~Service();
  // Answers what went wrong, or nothing. It listens when this returns.
  std::string Open(const Settings& settings);
  int port() const { return server_.port(); }
  std::string Address() const;  // "https://127.0.0.1:8443"
  // For a folder in which a service works, or has worked. Answers what went wrong, or nothing.
  static std::string MakeAdministrator(const std::filesystem::path& folder, const std::string& username);

 private:
  std::string Begin(const Settings& settings);

  Settings settings_;
  int lock_ = -1;  // on the folder, as long as this runs
  std::unique_ptr<Backend> backend_;
  RoomServer rooms_;
  Lines lines_;
  std::unique_ptr<Presence> presence_;
  std::unique_ptr<Agents> agents_;
  Server server_;
};
