#pragma once
#include "service/routing/Routes.h"

// A scene with what the asker may do there.
struct SceneRights {
  int64_t scene = 0, space = 0, owner = 0;
  std::string visibility;
  bool isProtected = false;                                  // by a password of its own
  bool spaceAsks = false;                                    // its space has one that the asker hasn't given
  bool unlocked = false;                                     // the asker gave the password, or doesn't need it
  bool mayEdit = false, mayScript = false, mayHost = false;  // owners and administrators always may

  bool leads() const { return mayHost || mayEdit; }  // its sessions: those who make it with its owner, too
  bool owns(const Person& person) const { return person.admin || person.id == owner; }
  bool hidden() const { return visibility == "private" && !mayEdit && !mayScript; }
  bool asks() const { return (isProtected || spaceAsks) && !unlocked; }
};

// Throw a Refusal when the scene isn't there for the asker, or not for this.
SceneRights SceneToFind(Database& database, const Person& person, int64_t scene);
SceneRights SceneToEnter(Database& database, const Person& person, int64_t scene);
SceneRights SceneToEdit(Database& database, const Person& person, int64_t scene);
SceneRights SceneToScript(Database& database, const Person& person, int64_t scene);
void SpaceToChange(Database& database, const Person& person, int64_t space);
