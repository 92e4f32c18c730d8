# renew.sh NEW FILE LAST: copies NEW over FILE, and to LAST, which tells what the build itself has put there. Users save
# their work over samples: a FILE that is no longer LAST stays beside the new one, as NAME_yours.
set -e
if [ -f "$2" ] && ! cmp -s "$2" "$3" && ! cmp -s "$2" "$1"; then
    kept=${2%.*}_yours.${2##*.}
    mv --backup=numbered "$2" "$kept"
    echo "$2 was changed since the build made it. It is kept as $kept."
fi
cp "$1" "$3"
cp "$1" "$2"
