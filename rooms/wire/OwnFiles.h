#pragma once

// People may reach one service under several addresses. In what copies say of themselves in a room, links to its own
// files begin with this, and whoever hears it puts the address there that they use themselves.
inline constexpr char OwnFiles[] = "quelt://here/";
