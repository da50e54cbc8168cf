#pragma once

class PlayerNetworkSetup;
class RoomPlayer;

// The avatar of somebody in the room; for none, that of who plays here. None while they have none.
PlayerNetworkSetup* AvatarOf(const RoomPlayer* player = nullptr);
