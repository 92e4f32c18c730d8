# renew.sh FOLDER LAST NEW...: copies files into FOLDER, and into LAST, which tells what the build itself has put there.
# Users save their work over samples, and add to them what their game has: a file that is no longer that of LAST stays
# beside the new one, as NAME_yours.
set -e
umask 022 # others read what is installed
folder=$1 last=$2
shift 2
mkdir -p "$folder" "$last"
for new; do
    file=$folder/${new##*/}
    if [ -f "$file" ] && cmp -s "$new" "$last/${new##*/}"; then
        touch "$file" # there is nothing newer, so what users have made of it stays in its place
        continue
    fi
    cp "$new" "$file.new" # on a full disk all stays as it was
    if [ -f "$file" ] && ! cmp -s "$file" "$last/${new##*/}" && ! cmp -s "$file" "$new"; then
        kept=${file%.*}_yours.${file##*.}
        mv --backup=numbered "$file" "$kept"
        echo "$file was changed since the build made it. It is kept as $kept."
    fi
    mv "$file.new" "$file"
    cp "$new" "$last"
done
