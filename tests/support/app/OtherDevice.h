#pragma once
#include <sys/types.h>

#include <string>

#include "base/data/Json.h"

class ServiceProcess;

// Somebody else's program in the same rooms, as a process of its own that does what it is told:
//
//   OtherDevice jonas(service, "jonas", "42");   // a scene's number, or the title of one of the first run
//   jonas.Ask("enter");                          // the room of the scene; seconds from the world to being in step
//                                                // `enter {"objectives":...}`: with such an element, called "11"
//   jonas.Ask("add score"); jonas.Ask("value score");
//   jonas.Kill();                                // as a crash would
class OtherDevice {
 public:
  OtherDevice(const ServiceProcess& service, const std::string& name, const std::string& scene);
  // In the space that SpaceVisit says.
  OtherDevice(const std::string& service, const Json& space, const std::string& name = "lena");
  OtherDevice(const OtherDevice&) = delete;
  ~OtherDevice();
  void Tell(const std::string& command);  // its answer can be fetched later
  bool Answered();                        // without waiting
  std::string Answer();
  std::string Ask(const std::string& command) {
    Tell(command);
    return Answer();
  }
  // The same while this program goes on, whose frames `here` draws.
  template <class Here>
  std::string Ask(const std::string& command, Here& here) {
    Tell(command);
    here.Until([this] { return Answered(); }, 90);
    return Answer();
  }
  // Asks again until it says that, or for too long, while this program stands still.
  bool Says(const std::string& answer, const std::string& command);
  void Kill();
  void Freeze(bool frozen);  // its line stays, and says nothing

 private:
  void Start(const std::string& service, const std::string& certificate, const std::string& name,
             const std::string& scene);
  pid_t process_ = -1;
  int in_ = -1, out_ = -1;
  std::string heard_;
};
