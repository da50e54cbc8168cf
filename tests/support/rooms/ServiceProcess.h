#pragma once
#include <sys/types.h>

#include <filesystem>
#include <string>
#include <vector>

#include "rooms/web/Web.h"
#include "tests/support/rooms/OwnPort.h"

// The real service as a program of its own, in a folder that goes with it.
class ServiceProcess {
 public:
  // A seeded one begins with two accounts and a furnished space.
  explicit ServiceProcess(bool seeded = false);
  ~ServiceProcess();
  void Start();                                            // again on its port
  void Kill();                                             // as a power failure would
  void Freeze();                                           // its lines stay, and say nothing
  const std::string& address() const { return address_; }  // "https://127.0.0.1:8443"
  std::string RoomAddress() const;                         // "wss://127.0.0.1:8443"
  std::filesystem::path Certificate() const { return folder_ / "certificate.pem"; }
  // A ticket of a new account.
  std::string Ticket(Web& web, const std::string& name);
  double ProcessorSeconds() const;
  pid_t process() const { return process_; }

 private:
  const bool seeded_;
  std::filesystem::path folder_;
  const OwnPort port_;
  std::string address_;
  pid_t process_ = -1;
  int using_ = -1;  // a lock that the service watches: it ends with the test, whatever ends that one
};
