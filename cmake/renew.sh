# renew.sh FOLDER LAST NEW...: copies files into FOLDER, and into LAST, which tells what was put there without the user.
# Users save their work over samples, and add to them what their game has: a file that is no longer that of LAST stays,
# and the new one lies beside it as NAME_new. The Debian package does the same by its own scripts.
set -e
umask 022 # others read what is installed
folder=$1 last=$2
shift 2
mkdir -p "$folder" "$last"
for new; do
    name=${new##*/}
    file=$folder/$name
    if [ -f "$file" ] && cmp -s "$new" "$last/$name"; then
        touch "$file" # there is nothing newer
        continue
    fi
    beside=${file%.*}_new.${file##*.}
    cp "$new" "$beside" # on a full disk the former one stays
    if [ -f "$file" ] && ! cmp -s "$file" "$last/$name" && ! cmp -s "$file" "$new"; then
        touch "$file"
        echo "$file was changed here and stays. Compare it with $beside."
    else
        mv "$beside" "$file"
    fi
    cp "$new" "$last"
done
