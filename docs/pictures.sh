#!/usr/bin/env bash
# docs/pictures.sh [PAGE ...]: takes the pictures of the manual pages anew, all or those of the pages named, as "map-tool".
#
# Each page has a function below. It starts a program on a copy of build/run, works with it as the page tells, and calls
# "shot" for each picture. Points are pixels of a window of 1280 x 720. To add a picture, put a "shot trial" where it
# belongs, and read the next point off docs/images/trial.png.
# On a busy machine PACE=3 makes every pause three times as long.
set -eu
cd "$(dirname "$0")/.."
root=$PWD
for tool in Xvfb xdotool import; do
    command -v $tool >/dev/null && continue
    echo "$tool is missing: apt-get install xvfb xdotool imagemagick" >&2
    exit 1
done

pause() { sleep "$(awk "BEGIN { print $1 * ${PACE:-1} }")"; }

stop()
{
    if [ -n "${program:-}" ]; then
        kill "$program" 2>/dev/null || true
        wait "$program" 2>/dev/null || true
    fi
    program=
}

start()         # program and its arguments
{
    stop
    rm -rf "$scratch/run" "$scratch/home"
    cp -r build/run "$scratch/run"
    next "$@"
}

next()          # the same, with the files that the program before has saved
{
    stop
    echo "$1"
    cd "$scratch/run"
    TARNWELL_HOME=$scratch/home LIBGL_ALWAYS_SOFTWARE=1 "$root/build/bin/$1" "${@:2}" >"$scratch/log" 2>&1 &
    program=$!
    cd "$root"
    until [ -n "$(windows)" ]; do sleep 0.5; done
    [ "$1" != TWUITool ] || key Return      # its language
    pause 5
    whole
}

windows() { xdotool search --maxdepth 1 --onlyvisible --name . 2>/dev/null || true; }

whole()         # a main window gets the whole screen; there is no window manager that would do it
{
    local id=
    until [ -n "$id" ]; do
        sleep 0.5
        id=$(windows | head -1)
    done
    eval "$(xdotool getwindowgeometry --shell "$id")"
    [ "$HEIGHT" -lt 600 ] || xdotool windowsize "$id" 1280 720
    pause 1
}

click()         # x, y [, button]
{
    xdotool mousemove "$1" "$2"
    pause 0.1
    xdotool click "${3:-1}"
    pause 0.5
}

double()        # x, y
{
    xdotool mousemove "$1" "$2"
    pause 0.1
    xdotool click --repeat 2 --delay 80 1
    pause 0.8
}

drag()          # from x, y to x, y [, button]
{
    local i
    xdotool mousemove "$1" "$2"
    pause 0.1
    xdotool mousedown "${5:-1}"
    for i in 1 2 3 4 5 6 7 8; do
        xdotool mousemove $(($1 + ($3 - $1) * i / 8)) $(($2 + ($4 - $2) * i / 8))
        pause 0.05
    done
    xdotool mouseup "${5:-1}"
    pause 0.5
}

key()           # names of keys, as "ctrl+s"
{
    local name
    for name in "$@"; do
        xdotool key "$name"
        pause 0.2
    done
}

write()         # text
{
    xdotool type --delay 40 "$1"
    pause 0.3
}

shot()          # name of the picture [, window]
{
    local form
    import -window "${2:-root}" "$scratch/shot.png"
    # Grass packs badly: it gets fewer colours, then fewer pixels.
    for form in "100% 256" "100% 64" "62.5% 256" "62.5% 40"; do
        convert "$scratch/shot.png" -resize "${form% *}" +dither -colors "${form#* }" "PNG8:docs/images/$1.png"
        [ "$(stat -c %s "docs/images/$1.png")" -ge 150000 ] || break
    done
    echo "  docs/images/$1.png"
}

value()         # y of a property, text: types it
{
    click 1200 "$1"
    key ctrl+a
    write "$2"
    key Return
}

choose()        # y of a property, which entry of its list, from 0
{
    click 1200 "$1"
    click 1256 "$1"
    click 1180 $(($1 + 19 + $2 * 17))
}

battle()        # of the README
{
    start Quillmarrow; pause 5
    key Return; pause 1; key Return                 # "Load Map", "Greyford.twmap"
    pause 45                                        # until the first have crossed the ford
    xdotool keydown Down
    sleep 1.2
    xdotool keyup Down keydown w
    sleep 10.5
    import -window root "$scratch/shot.png"
    convert "$scratch/shot.png" -quality 82 docs/images/battle.jpg
    xdotool keyup w
}

map-tool()
{
    start TWMapTool
    key ctrl+n
    write 320
    key Tab
    write 320
    key Return
    xdotool mousemove 1180 400 click --repeat 30 --delay 50 5
    pause 0.5
    value 371 808080                                # "Ambient"
    xdotool keydown ctrl keydown shift
    drag 640 280 640 380 3
    xdotool keyup ctrl keyup shift mousemove 630 400 click --repeat 5 --delay 200 4
    pause 0.5
    key r 4 x x x
    drag 320 90 950 90                              # a ridge behind the camp
    key q 4 x x x
    drag 640 640 640 250                            # a path up to it
    key t
    click 12 147                                    # "Camp"
    click 90 181; click 440 460                     # "Tent.skin"
    click 90 181; click 830 460
    click 90 215; click 740 500                     # "CampFire.skin"
    key Escape s
    drag 600 590 650 620
    choose 124 0                                    # "Kind": "Player 1"
    choose 409 1                                    # "Leader": "Warden"
    value 162 Hero
    drag 570 160 670 200
    value 162 Foes
    value 181 1
    value 200 1
    choose 314 5                                    # "Unit 1": "Raider"
    value 219 400
    value 637 3
    value 656 2
    shot map-props

    click 228 9; click 300 82; pause 2              # Build > "Make navigation mesh"
    key Return
    click 386 685                                   # page "Trigger"
    double 314 59
    double 640 174                                  # "Add new condition"
    write 11
    double 778 150
    click 420 179; click 805 555                    # "Foes", "Select"
    double 700 175
    write 0
    click 780 201; click 700 290                    # "less than or equal to"
    key Return
    double 640 392                                  # "Add new action"
    write 50
    key Return
    shot map-trigger
    click 304 685
    key ctrl+s
    write Camp
    key Return
}

effect-tool()
{
    start QMFXTool
    click 1088 321 3; click 1155 400                # "Particle" > "Create Particle"
    write spark
    key Tab
    write data/FX/spark.tpf
    key Return
    click 388 71                                    # page "Particle Control"
    click 320 98 3; click 350 108                   # "Add Object"
    click 588 320; pause 1                          # "Change"
    write flare1.dds                                # the dialog begins beside the particle file
    key Return
    click 291 114; click 345 131                    # "Create, Life"
    double 958 146; write 60; key Tab
    double 958 221; write 40; key Tab
    double 958 296; write 40; key Tab
    click 360 166                                   # "Speed"
    double 958 286; write 25; key Tab
    drag 824 362 838 362
    click 1060 260; pause 1                         # the preview repeats
    shot effect-particles

    click 907 425                                   # "Save"
    click 298 71
    click 1106 339; double 274 522                  # an element of "spark"
    drag 278 522 869 522
    key slash
    shot effect-timeline
}

material-tool()
{
    start TwMaterialTool data/char/Warden/Warden1.skin
    click 60 78                                     # the part "Warden"
    shot material-model
}

ai-tool()
{
    start QMAITool
    click 70 112                                    # "Spearman"
    click 300 96; click 375 130                     # "Default" > "BattleMelee_Type1.ai_func"
    shot ai-script

    for y in 130 113 113 113 113; do
        click 390 $y 3; click 440 $((y + 32))       # "Remove"
    done
    key ctrl+s
    next Quillmarrow; pause 5
    key Return; pause 1; key Return                 # "Load Map", "Greyford.twmap"
    pause 45                                        # until others would have crossed the ford
    xdotool keydown w
    sleep 2.5
    xdotool keyup w
    pause 1
    shot ai-battle
}

interface-tool()
{
    start TWUITool
    key ctrl+o; pause 1
    write Menu/UiTitle.uit
    key Return; pause 2
    click 65 462                                    # "Title"
    click 60 181; click 300 280                     # "Static Text"
    write Hello
    key Return
    click 1215 400; click 1272 400; pause 1         # "Text Id"
    click 667 588                                   # "New"
    write "Hello from the tool"
    key Return
    click 890 588                                   # "OK"
    value 304 500
    shot interface-text

    key ctrl+s
    next Quillmarrow; pause 5
    key s s s s s s Return; pause 7                 # "Title"
    key Return; pause 2; key Return; pause 4        # "New Game", "Yes"
    shot interface-game
}

prop-manager()
{
    start TWEasyPropManager
    cp "$scratch"/run/data/prop/{Tent,BigTent}.skin
    key Return; pause 2                             # the folder of the models
    whole
    click 12 8; click 35 123; pause 1               # File > "Open Skinlist.txt"
    write SkinList.txt
    key Return; pause 1
    key Return
    click 60 231 3; click 100 312; pause 1          # "Camp" > register skins
    click 375 187; click 639 188; click 834 551     # "BigTent.skin", add, "OK"
    click 90 317
    click 724 121; click 739 552                    # a free number, apply
    click 448 685                                   # page "Attribute"
    key F9 F5 space
    for y in 210 290 360 430 510; do drag 720 $y 870 $y; done
    shot prop-cells
}

movie-tool()
{
    start TWRealtimeMovieTool
    click 1190 122; click 1272 122; pause 1         # "Map File"
    write Greyford.twmap
    key Return; pause 4
    click 65 94 3; click 150 104                    # "Object" > "Insert New Object"
    click 1190 140; click 1250 140; pause 1         # "Skin name"
    write Soldier/Spearman1.skin
    key Return; pause 1
    click 1190 160; click 1250 160; pause 1         # "TA name"
    write Soldier.ta
    key Return; pause 1
    value 274 512                                   # "Rot"
    click 100 129 3; click 170 139                  # "Act" > "Add new act"
    click 1200 160; click 1270 160; click 1180 247  # "Ani Index": 4
    click 108 518; click 108 518 3; click 200 530   # "Insert existing event"
    double 533 284; double 533 284
    shot movie-timeline

    xdotool mousemove 635 225 click --repeat 8 --delay 150 4
    xdotool keydown shift click --repeat 22 --delay 80 4 keyup shift
    click 500 330
    key n; pause 0.5; key Return                    # a camera
    click 50 477
    key Right Right Right
    xdotool mousemove 635 225 keydown shift click --repeat 18 --delay 80 4 keyup shift
    click 500 330
    key m; pause 0.5; key Return                    # its second point
    click 600 34; click 108 518
    key e                                           # rewind, a new event
    choose 141 7                                    # "Type": "Use Camera"
    xdotool mousemove 1180 300 click --repeat 5 --delay 150 5
    pause 0.5
    click 1200 218; click 1253 218; click 1200 238  # "Camera Name"
    click 353 34                                    # "Cam On/Off"
    shot movie-camera
}

effect-panels()
{
    start StarfallPanel
    shot panel "$(windows | head -1)"
}

scratch=$(mktemp -d)
trap 'stop; kill "$screen"; rm -rf "$scratch"' EXIT
exec 3>"$scratch/number"
Xvfb -displayfd 3 -noreset -screen 0 1280x720x24 2>/dev/null &
screen=$!
until [ -s "$scratch/number" ]; do sleep 0.2; done
DISPLAY=:$(cat "$scratch/number")
export DISPLAY
mkdir -p docs/images
[ $# -gt 0 ] || set -- battle map-tool effect-tool material-tool ai-tool interface-tool prop-manager movie-tool effect-panels
for page in "$@"; do
    $page
done
