#pragma once
#include <cstdint>

// Who may do something in a room. Several are a sum: one is enough.
struct WhoMay {
  enum Who : uint16_t {
    Service = 0,      // nobody in the room
    Own = 1,          // the player it belongs to: one's own values, body and things
    Master = 2,       // the device that decides at the moment; it can be a learner's
    Order = 4,        // who keeps order: the scene's owner, administrators, and those whom they promoted
    Hosts = 8,        // who may host the scene, and those who keep order
    Lead = 16,        // hosts and who makes the scene; in a ready-made space, which has no owner, also the master
    Edit = 32,        // who may edit the scene
    Write = 64,       // who may write its scripts
    Admin = 128,      // administrators
    Opener = 256,     // who opens the room, as it opens
    First = 512,      // everybody, while there is no such value
    All = 1024,       // everybody in the room
    ToMaster = 2048,  // everybody, if the master alone hears it
    Asked = 4096,     // whom the receiver has asked for it
    Writer = 8192,    // whose program wrote the value that is there
    // Hosts and the master; others if a script of the scene does it. The room can't know: the receiver asks.
    Script = All,
  };
};
