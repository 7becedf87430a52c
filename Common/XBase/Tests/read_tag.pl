# Prints the row numbers of a tag in its order, as an independent reader sees them.
use strict;
use XBase::Index;
my ($file, $tag, $type) = @ARGV;
my $index = XBase::Index->new($file, tag => $tag, type => $type) or die XBase->errstr;
$index->prepare_select;
while (my ($key, $row) = $index->fetch) { print "$row\n"; }
