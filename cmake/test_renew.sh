# test_renew.sh: an update brings new files, and leaves alone what users have made of theirs.
set -e
renew=$(pwd)/cmake/renew.sh
cd "$(mktemp -d)"
trap 'rm -r "$PWD"' EXIT
mkdir new
bring() {
    echo "$1" | tee new/plain.txt >new/changed.txt
    sh "$renew" bin last new/*
}
bring first
echo mine >>bin/changed.txt
test -z "$(bring first)"
bring second | grep "bin/changed.txt was changed here and stays"
test "$(cat bin/plain.txt bin/changed.txt bin/changed_new.txt | tr '\n' ' ')" = "second first mine second "
cp bin/changed_new.txt bin/changed.txt # the user has taken it over
test -z "$(bring third)"
test "$(cat bin/changed.txt)" = third
