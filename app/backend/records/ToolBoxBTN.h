#pragma once
#include <string>
#include <variant>

#include "app/backend/records/Catalogue.h"

// A tile of the toolbox: something that can be put into the world.
struct ToolBoxBTN {
  // The numbers are kept and sent; the names are the words for an element's kind, in rooms as well.
  enum mytype : int32_t {
    myobject,
    myimage,
    myvideo,
    myaudio,
    mycamera,
    mylight,
    mytext,
    mychar,
    myenv,
    PDF,
    UnityObject,
    myspawnpoint
  };
  mytype objtype = myobject;
  std::string name, link, imageLink;
  std::variant<std::monostate, TPDocument, EnvironementObject> data;
  float scale = 0;         // in which it belongs into this space; 0: nobody knows
  int builtinIndex = -1;   // among the things that come with the program; a tile with a link is none of them
  std::string feature;     // that places it, as ToolboxTiles has it
  std::string properties;  // with which it comes
};
