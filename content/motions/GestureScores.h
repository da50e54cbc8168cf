#pragma once

// Name and length, or "loop" for one of 12 seconds that goes round; "seat" for people who sit, "sits" for both; the
// time in which everything goes home, unless it is the usual one. Then a line for each part of the body. R and L are
// the arms, with a pose and its strength. "3 .1~.4" reaches 3 between these seconds; a line that begins with a value
// alone has its home there. "[...]x2+.5" happens twice, half a second apart.
inline constexpr const char* GestureScores[] = {
    "wave 3.2 sits home 2.36~3.1: R beat*.9 0~.4, wave_out .18~.66, [wave_in .64~.9, wave_out .9~1.18]x2+.56, "
    "wave_in*.95 1.76~2.06, beat*.8 2.14~2.6; lean -3 .1~.7; tilt 6 .2~.8, 3 1.3~1.8; nod -3 .2~.7",
    "greet 2.8 home 1.65~2.5: R heart 0~.6; L back*.25 .2~.9; bend 9 .3~1; hpitch 10 .3~1; hz -.04 .3~1; "
    "nod 12 .2~.85, -3 1.35~2",
    "clap 2.9 sits home 2.1~2.8 lag .25: R clap_open 0~.45, [clap_shut .45~.6, clap_open .6~.79]x5+.345; L as R; "
    "meet [1 .46~.6, 0 .61~.78]x5+.345; bend 3 0~.5; nod 4 .1~.5, -2 .9~1.4, 3 1.4~1.9; tilt 4 .2~.9, -3 1.2~1.9",
    "thumbs_up 2.6 sits home 1.75~2.5: R thumb*.8 0~.4, thumb .36~.62; nod 7 .45~.7, -2 .7~1; tilt -5 .3~.8; lean 2 "
    ".1~.6",
    "point 2.8 sits home 1.85~2.65: side -14 0~.15, 0 .5~.8; look -8 .05~.4; R point*.35 0~.35, point .22~.66; "
    "bend 3 .3~.7; w .2 .2~.9",
    "nod_yes 1.7 sits home 1.36~1.65: nod -4 0~.18, 13 .16~.44, 0 .44~.7, 9 .7~.94, 0 .94~1.18, 4 1.18~1.36; "
    "bend 2.5 .1~.5; up 8 .16~.44, 0 .44~.7, 5 .7~.94, 0 .94~1.2",
    "shake_no 1.9 sits home 1.34~1.8: look 17 0~.28, -19 .28~.66, 14 .66~1.02, -8 1.02~1.34; "
    "side -12 0~.28, 14 .28~.66, -10 .66~1.02, 6 1.02~1.34; turn 2 .05~.35, -2.5 .35~.75, 1.5 .75~1.1; nod 5 0~.5; "
    "tilt 2 0~.5, -2 .5~1.1",
    "raise_hand 3.4 sits home 2.7~3.35: R beat*.9 0~.45, count .15~.62, raise .36~.95, raise*.94 1.2~1.7, raise "
    "1.7~2.2, "
    "count 2.3~2.75, beat*.6 2.5~2.95; up 8 .1~.3; nod -6 .2~.8; lean -2 .2~.9",
    "think 5 sits home 4~4.85: R chin .1~.85; L fold 0~.7; nod 5 .3~1, -7 1.5~2.1, 4 2.9~3.5; "
    "look 6 .3~1, -12 1.5~2.2, 3 2.9~3.5; tilt 5 .4~1.1, -4 1.6~2.3; up 12 1.35~1.55, -6 2.8~3; "
    "side -14 1.35~1.55, 4 2.8~3; bend 3 .2~1; w .6 1.9~3",
    "talk0 2.4 sits home 1.4~2.2: R explain*.8 0~.48, beat*.6 .5~.74, explain*.75 .74~1; L explain*.3 .2~.7; "
    "nod 5 .45~.7, 0 .7~1, 3 1~1.25; tilt -3 .1~.7",
    "talk1 3 sits home 2~2.8: R explain 0~.5, [explain*.8 .62~.85, explain 1~1.22]x2+.7; "
    "L explain*.8 .08~.6, [explain*.62 .7~.95, explain*.85 1.06~1.3]x2+.7; nod 6 .55~.8, -1 .85~1.15, 5 1.15~1.4, 0 "
    "1.5~1.8; "
    "tilt 4 .1~.7, -2 1.2~1.8; bend 3 .1~.7",
    "talk2 2.8 sits home 1.8~2.65: R offer*.5 0~.35, offer .25~.75, offer*.9 1~1.3; L explain*.2 .2~.9; look -6 .1~.5; "
    "nod 6 .5~.85, 0 1~1.5; tilt -5 .2~.8; bend 4 .1~.75; w .1 .2~1",
    "talk3 3.2 sits home 2.1~3: R explain*.6 0~.35, wide .3~.85, wide*.9 1.1~1.5; "
    "L explain*.6 .06~.42, wide*.92 .38~.95, wide*.84 1.15~1.6; nod 4 0~.35, -7 .35~.85; bend 3 0~.35, -3 .35~.9; "
    "look -9 .4~.8, 9 1.1~1.7",
    "talk4 2.8 sits home 1.8~2.65: R heart*.5 0~.3, heart .2~.65, heart*.93 .9~1.1, heart 1.1~1.3; L explain*.3 .2~.8; "
    "nod 8 .3~.8, 2 1~1.4; tilt 7 .3~.9; bend 3 .2~.8",
    "talk5 2.7 sits home 1.5~2.4: R shrug*.4 0~.3, shrug .22~.62, shrug*.85 .9~1.2; "
    "L shrug*.35 .03~.34, shrug*.95 .28~.68, shrug*.8 .95~1.25; tilt 11 .2~.65, 8 .9~1.3; nod -4 .2~.6, 4 1~1.4; "
    "look 7 .2~.6, -7 .9~1.3; hy -.006 .2~.6",
    "talk6 2.7 sits home 1.85~2.6: R beat 0~.36, stop .18~.6, stop*.9 .7~.92, stop .92~1.15, beat*.7 1.65~2.1; "
    "L beat*.15 .2~.8; nod 5 .4~.75, 0 .8~1.2; bend -3 .1~.6; tilt -3 .3~.8",
    "talk7 4 sits home 2.9~3.75: R offer*.9 0~.6, offer*.35 1.3~1.9; L explain*.15 0~.6, offer*.85 1.25~1.85; "
    "look 12 .1~.6, -14 1.2~1.8; tilt 6 .2~.7, -7 1.3~1.9; nod 5 .4~.8, 0 .9~1.2, 6 1.65~2.05, 0 2.1~2.6; "
    "w .7 .1~.9, -.8 1.2~2",
    "talk8 2.9 sits home 2~2.8: R pinch 0~.5, [pinch*.84 .52~.72, pinch .72~.9]x3+.48; L beat*.3 .1~.7; "
    "nod 4 .2~.5, [8 .74~.94, 3 .96~1.2]x3+.48; bend 4 .1~.6",
    "talk9 2.8 sits home 1.7~2.6: R sweep_in 0~.48, sweep_out .5~.95, sweep_out*.9 1.1~1.4; "
    "L sweep_in*.4 .1~.5, sweep_out*.5 .55~1.05; look 10 .3~.6, -11 .6~.95, 7 .95~1.25, 0 1.25~1.7; "
    "turn 5 0~.5, -5 .5~1; nod 4 .1~.6",
    "talk10 3.4 sits home 2.3~3.2: R beat*.8 0~.36, count .15~.58, [count*.88 .8~.98, count .98~1.14]x2+.6; "
    "L explain*.55 .15~.75, explain*.4 1.3~1.6, explain*.55 1.6~1.85; nod [6 .95~1.18, 0 1.2~1.5]x2+.6; "
    "tilt 4 .2~.8, -3 1.3~1.7; up -8 .1~.25, 0 .8~.95",
    "hands_front loop: R front; L front_l; look 11 1.4~2, -8 6.1~6.8; nod 1, 5 3.2~3.9, 0 8~8.6; w -.7, .5 4~5.7",
    "arms_crossed loop sits: R over; L under; bend -1; tilt 4, -4 5~5.8; look 9 2~2.7, -7 7~7.6; nod 4 3.3~3.8, -2 "
    "7~7.8; w .6, -.7 4.4~6.2",
    "hands_behind loop: R behind; L behind_l; bend -3; heels 9 3~3.5, 0 3.9~4.4; nod -3 2.9~3.6, 2 4~4.6; look -12 "
    "5.5~6.2, 8 8~8.8; w -.2, .4 6.6~8",
    "hand_on_hip loop: R hip; w .8, .3 5.4~6.8; tilt -4, 3 5~5.8; look -10 2~2.6, 8 6.8~7.5; L explain*.3 7.4~7.9, "
    "rest 8.6~9.3",
    "listen loop: R chin; L fold; bend 3; tilt 6, -4 5.8~6.6; nod -1, [5 1.9~2.15, -1 2.2~2.5]x2+.55, 5 7.4~7.7, -1 "
    "7.8~8.2; w .6 5.4~7; look 5 4~4.6, -3 8.6~9.2",
    "wait loop: R hip; L watch 5.1~5.8, rest 7.2~7.9; tap [11 .5~.62, 0 .66~.8]x6+.42, [11 8.6~8.72, 0 "
    "8.76~8.9]x3+.42; look 22 3.2~3.7, 12 5~5.5, -14 7.6~8.2; nod 20 5.2~5.8, -6 7.3~7.8; up -12 5.1~5.3, 10 "
    "7.2~7.4; bend 5 5.2~5.8, -3 7.2~7.8; w .8",
    "talk_hands loop: R explain*.5, explain .3~.8, [explain*.75 .9~1.1, explain 1.2~1.5]x2+.65, offer 2.9~3.5, "
    "beat*.8 4.7~5.2, wide 5.8~6.4, pinch 8~8.5, [pinch*.85 8.6~8.8, pinch 8.8~9]x2+.5; L explain*.4, wide*.9 "
    "5.9~6.5, explain*.3 7.9~8.5; nod 5 .6~.9, 0 1~1.3, -5 5.8~6.4, [8 8.6~8.8, 3 8.9~9.1]x2+.5; tilt 4 .3~1, -5 "
    "3~3.6; look -8 2.8~3.3, 9 5.9~6.6; w .5 4.6~6",
    "talk_calm loop: R front, explain*.8 1~1.6, explain*.6 2~2.3, explain*.8 2.5~2.8, front 4~4.8, heart*.8 6.4~7, "
    "front 8.8~9.6; L front_l; nod 5 1.2~1.6, 0 1.8~2.2, 6 6.6~7.1; tilt -4 1~1.7, 6 6.3~7; look 6 3.6~4.3, -5 "
    "8~8.6; w .4 4.4~6",
    "welcome 3.6 sits: R beat*.6 0~.3, hug .2~.75, show 1.35~1.9; L beat*.6 .04~.36, hug .26~.82, explain*.4 1.4~2; "
    "bend 3 0~.3, -3 .3~.8, 5 1.3~1.9; nod -4 .2~.7, 6 1.3~1.7; look -16 1.4~1.9, 0 2.3~2.7; w .3 1.2~2",
    "come_here 3 sits: R beat*.7 0~.3, beckon .2~.62, [beckon_in .72~.95, beckon 1~1.25]x2+.56; nod -4 .1~.5, [5 "
    ".74~.96, -1 1~1.25]x2+.56; tilt 5 .2~.7; bend 3 .2~.7",
    "calm_down 3.6 sits: R beat*.7 0~.35, press .25~.7, [press*.8 .85~1.15, press 1.25~1.55]x2+.75; L as R+.05; nod "
    "[7 .85~1.15, 2 1.3~1.6]x2+.75; bend 4 .2~.8; tilt 4 .4~1",
    "idea 3 sits: up 14 0~.2, 0 .9~1; side -10 0~.2, 0 .8~.9; look -9 .05~.5, 0 .75~1; nod -6 .1~.5, 5 .7~.85, -5 "
    ".85~1.1; R beat*.6 .3~.7, idea .72~1.05; L explain*.35 .8~1.3; bend 4 .5~.8, -3 .8~1.1; heels 8 .8~1.05, 0 "
    "1.5~1.9",
    "check_time 3.2 sits: L watch .15~.75; up -14 .3~.5, 0 1.9~2; nod 20 .3~.85, 2 1.9~2.3; look 9 .2~.8; bend 4 "
    ".2~.8",
    "scratch_head 3.6 sits: R beat*.9 0~.4, nape .25~.85, [nape*.95 .95~1.08, nape 1.1~1.24]x4+.3, beat*.7 2.5~3; "
    "nod 9 .3~.9, 5 1.6~2; tilt -7 .4~1; look 8 .4~1, -6 1.6~2.1; up 10 1.5~1.7; L explain*.2 .4~1",
    "shake_hands 3.2 sits: R beat*.6 0~.3, shake .2~.7, [shake*.88 .85~1, shake 1.02~1.18]x3+.34; bend 7 .2~.8; nod "
    "5 .3~.7, -2 .8~1.2; w .5 .2~.9",
    "comfort 4.4: R beat*.7 0~.4, shoulder .3~1, [shoulder*.9 1.25~1.5, shoulder 1.5~1.75]x3+.58; L explain*.3 "
    ".5~1.2; tilt 9 .3~1.1; nod 6 .3~1, [9 1.8~2.1, 5 2.2~2.6]x2+.8; bend 6 .3~1.1; w .4 .2~1.2",
    "show_this 3.4 sits: side -18 0~.15, 0 .9~1.1; look -20 .1~.55, 4 1.2~1.6; R sweep_in*.7 0~.4, show .3~.85; L "
    "explain*.3 .3~.9; turn -5 .2~.8; nod 5 1.3~1.6, 0 1.7~2; w .4 .2~1",
    "thank_you 3.2 sits: R clap_shut .1~.7; L as R; meet 1 .3~.75, 0 2.15~2.5; bend 9 .6~1.2, 2 1.6~2.1; nod 13 "
    ".55~1.15, 0 1.6~2; tilt 4 .3~.9",
    "cheer 3 sits: R beat 0~.28, fist_up .3~.62, [fist_up*.85 .85~1, fist_up 1~1.18]x2+.4, beat 1.9~2.4; L as R+.04; "
    "hy -.05 0~.28, 0 .3~.5; bend 10 0~.28, -6 .32~.66; nod 6 0~.25, -12 .32~.7, -4 1.4~1.8; heels 24 .36~.62, 6 "
    ".8~1, 20 1.05~1.2, 0 1.5~1.8",
    "laugh 4 sits: R belly .2~.7; L belly*.5 .3~.9, rest 2~2.6; nod -13 .1~.5, 12 1.3~1.8, -3 2.5~2.9; bend -5 "
    ".1~.45, [-1 .5~.6, -5 .62~.72]x3+.24, 15 1.25~1.7, [11 1.75~1.86, 15 1.88~1.99]x3+.25, 3 2.5~3; tilt 6 .2~.7, "
    "-5 1.4~1.9",
    "sad loop: R slump; L slump; bend 12, 8 3.6~4.6, 13 5~6.4; nod 18, 12 3.6~4.6, 20 5~6.4; up -12; look 4, -9 "
    "6.6~7.8; w -.8, -.3 7~8.6",
    "cry 5 sits: R eyes .2~1; L as R+.1; bend 12 .3~1.1, [15 1.3~1.42, 12 1.46~1.65]x4+.5; nod 15 .3~1.1, [18 "
    "1.3~1.42, 15 1.46~1.65]x4+.5; tilt 4 .5~1.2",
    "angry 3.4: R fist*.8 0~.3, fist .2~.45, [fist*.72 .6~.72, fist .74~.9]x4+.36; L fist_low .05~.4; bend -3 0~.25, "
    "8 .3~.6; nod -4 0~.2, 9 .3~.55, [13 .6~.72, 8 .74~.9]x4+.36; look -5 .3~.7, 6 1.2~1.6; up 7 .3~.4; w .6 .2~.7",
    "angry_stand loop: R fist_low; L fist_low; bend 4, 1 2.4~3, 5 3.3~4.2; nod 8, 5 2.4~3, 9 3.3~4; up 8; look 5, -6 "
    "5~5.4; w .5, -.5 6.2~7.4",
    "surprised 2.8 sits: up 6 0~.08; nod -9 .02~.22, -2 .9~1.3; bend -8 .02~.25, 2 .9~1.4; R stop*.75 .04~.3, mouth "
    ".6~1.1; L stop*.7 .06~.34, stop*.3 .8~1.3; hz -.03 .02~.25, 0 .9~1.4; heels 10 .04~.22, 0 .35~.6",
    "afraid 3.6 sits: R stop .05~.4, [stop*.94 .5~.58, stop .6~.68]x6+.19; L as R+.04; bend -6 .02~.3, 6 .5~1; look "
    "22 .3~.7, 12 1.6~2; side -20 .4~.5; nod 8 .3~.7; hy -.045 .1~.5; hz -.05 .05~.45; w .7 .05~.5",
    "relieved 3.8 sits: R shrug*.3 0~.6, heart .7~1.3; L shrug*.3 0~.6, rest .8~1.3; bend -6 0~.65, 8 .8~1.5, 2 "
    "2.2~2.8; nod -9 0~.65, 11 .85~1.5, 0 2.2~2.7; tilt 5 1~1.6",
    "embarrassed 4: R beat*.9 0~.45, nape .3~.95, beat*.7 2.9~3.4; L slump .3~1; nod 14 .2~.9, 8 2.2~2.6; look 16 "
    ".3~1, -4 2.2~2.6; tilt -6 .3~1; up -12 .2~.35, 10 2.2~2.35; w .5 .3~1.4",
    "oh_no 3.4: nod -7 0~.3, 16 .5~.95, 12 1.6~2; R beat*.9 0~.35, brow .25~.75; L hip 1~1.6; look -7 1.2~1.5, 7 "
    "1.55~1.85; bend 6 .4~1",
    "proud 3.6: R hip .2~.8; L as R+.1; bend 3 0~.3, -7 .4~1; nod 4 0~.3, -7 .4~1, 0 1.7~2.1; look 9 1.1~1.6, -6 "
    "1.9~2.4; heels 9 1~1.3, 0 1.5~1.9",
    "type loop seat: R keys, [keys_up .3~.4, keys .42~.52]x16+.33, [keys_up 8.6~8.7, keys 8.72~8.82]x6+.33; L keys, "
    "[keys_up .48~.58, keys .6~.7]x14+.37; hpitch 11; bend 5; nod 4, -3 6~6.5, 4 8.2~8.8; up -8, 0 6~6.2, -8 "
    "8.1~8.3; look 5 2~2.5, -4 6~6.6",
    "write loop seat: R pen, [pen*.95 .4~.55, pen .57~.72]x12+.45, [pen*.95 8.8~8.95, pen 8.97~9.1]x3+.45; L "
    "desk_under; hpitch 11; bend 6; nod 9, -4 6.6~7.2, 9 8.4~9; tilt 4; up -10, 6 6.5~6.7, -10 8.3~8.5",
    "phone loop sits: R ear; tilt -5; L explain .8~1.3, rest 3~3.7, wide*.8 6~6.5, rest 8.2~9; nod 2, [8 4.2~4.45, 2 "
    "4.5~4.8]x2+.6; look -8 2.4~3, 10 5.4~6.1; w .6, -.6 5~6.6",
    "tablet loop: L tray; R tap, [tap*.94 .6~.75, tap .78~.95]x3+.6, explain*.5 3~3.5, tap 4.1~4.6, [tap*.94 "
    "4.8~4.95, tap 5~5.15]x2+.5; nod 17, 2 6.4~7, 17 8.6~9.2; up -10, 0 6.3~6.5, -10 8.5~8.7; bend 4; look 3, 12 "
    "6.4~7, 3 8.6~9.2; w -.6, .5 6~7.4",
    "lift_box 3.2 home 9~10: R down .3~1.1, box 1.5~2.3; L as R+.04; hy -.42 .15~1.1, 0 1.4~2.3; hz -.2 .15~1.05, 0 "
    "1.4~2.3; hpitch 35 .15~1.05, 0 1.5~2.3; bend 10 .15~1.1, -5 1.5~2.4; nod 8 0~.5, -14 1~1.6, 2 1.9~2.5",
    "carry loop: R box; L box; bend -5; nod 3, 8 2.6~3.2, 1 5~5.6; look 10 3.6~4.2, -9 7.4~8; w .4, -.6 6~7.4",
    "put_down 3.2 home 9~10: R box, down .4~1.3, rest 1.7~2.6; L as R+.05; hy -.42 .3~1.3, 0 1.6~2.5; hz -.2 .3~1.3, "
    "0 1.6~2.5; hpitch 35 .3~1.3, 0 1.6~2.5; bend -5, 10 .3~1.3, 0 1.7~2.6; nod 3, 12 .2~.8, -10 1.4~1.9, 0 2~2.6",
    "write_board loop: R board, [board*.95 .4~.55, board .6~.75]x9+.42, beat*.7 4.8~5.5, board*.92 7~7.6, [board*.88 "
    "7.8~7.95, board*.92 8~8.15]x4+.4; up 6; nod -4; look -5, 14 4.9~5.6, -5 7~7.6; L explain*.6 5~5.6, rest "
    "6.6~7.2; w .4, -.4 4.8~6, .4 6.8~8",
    "hammer loop: L hold; R tool, [tool_up .4~.8, tool .86~1]x5+.85, tool*.8 5.4~6, [tool_up 7~7.4, tool "
    "7.46~7.6]x3+.85; nod 14; up -8; bend 6, [4 .4~.8, 8 .86~1]x5+.85, 12 5.4~6, 6 6.6~7.2; w .3",
    "sit_listen loop seat: R lap; L lap; bend 4; tilt 5, -4 5.6~6.3; nod 1, [8 2~2.25, 1 2.3~2.6]x2+.55, 8 7.6~7.9, "
    "1 8~8.4; look 7 4~4.7, -6 8.8~9.4",
    "sit_talk loop seat: R explain .4~1, [explain*.75 1.2~1.4, explain 1.5~1.75]x2+.7, lap 3.4~4.1, offer*.8 5.4~6, "
    "beat*.7 7.8~8.4, home 8.4~9.1; L explain*.8 .5~1.1, home 3.3~4; nod 5 1.1~1.4, 0 1.5~1.8, 6 5.7~6.1, 0 6.4~6.8; "
    "tilt 4 .4~1, -5 5.3~6; look -7 3~3.6, 8 5.4~6.1; bend 4 .4~1.1",
    "sit_think loop seat: R muse; L desk_under; hpitch 11; bend 7; nod 3, -3 4~4.7; tilt 6; look 4, -10 4~4.8; up 10 "
    "3.9~4.1, -4 7.4~7.6; side -10 3.9~4.1, 4 7.4~7.6"};
