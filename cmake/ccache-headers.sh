#!/bin/sh
# ccache would take the old precompiled header for a source of the new one, and could hand out one made of other headers.
for word do
    case $word in
        *.gch) rm -f "$word" ;;
    esac
done
exec ccache "$@"
