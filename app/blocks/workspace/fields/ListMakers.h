#pragma once

// Where lists of the block editor have nothing to choose yet, they lead to the tool that makes it.
struct ListMakers {
  static void Register();
};
