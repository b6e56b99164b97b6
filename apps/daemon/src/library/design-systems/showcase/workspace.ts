import { activityRow, kpi, listRow } from './cards.ts';
import { inlineLineChart } from './line-chart.ts';
import { brand, sectionHead } from './sections.ts';

/** The product's own screen, in a window frame. */
export const workspace = (
  product: string,
): string => `<section class="section" id="preview"><div class="wrap">
${sectionHead('Workspace', 'The whole quarter on one screen', `This is the page that ${product} opens with: four figures, one line, and whoever needs a call.`)}
<div class="frame"><div class="frame-bar" aria-hidden="true"><i></i><i></i><i></i></div>
<div class="app">
<aside class="sidebar">${brand(product)}
<a class="active" href="#preview"><span class="dot"></span>Overview</a><a href="#preview">Accounts</a><a href="#preview">Revenue</a><a href="#preview">Renewals</a><a href="#preview">Reports</a>
<div class="sidebar-label">Saved views</div>
<a href="#preview">Due in June</a><a href="#preview">Trials at risk</a><a href="#preview">New this week</a></aside>
<div class="main">
<div class="main-head"><h3>Overview</h3><span class="pill pill-up">↑ 8.2% this week</span></div>
<div class="kpis">${kpi('Monthly revenue', '$184,200', '+8.2%')}${kpi('Organisations', '1,248', '+31')}${kpi('Conversion', '24.6%', '+1.9 pt')}${kpi('Net retention', '112%', '+3 pt')}</div>
<div class="panel"><div class="panel-head"><h4>Revenue, last 12 weeks</h4><span class="panel-meta">USD · weekly</span></div>${inlineLineChart()}</div>
<div class="lists">
<div class="panel"><div class="panel-head"><h4>Top accounts</h4><span class="pill">View all</span></div>
${listRow('Tidewright', 'Annual · Europe', '$48,000', 'up')}
${listRow('Kestrel Row', 'Monthly · North America', '$36,400', 'up')}
${listRow('Oakhollow', 'Annual · Oceania', '$29,750', 'flat')}
${listRow('Fennick Rail', 'Annual · Europe', '$27,300', 'up')}</div>
<div class="panel"><div class="panel-head"><h4>Activity</h4><span class="pill">Live</span></div>
${activityRow('Plan upgraded', 'Marrow & Pine · 4 min ago')}
${activityRow('Invoice paid', 'Lumbard · 22 min ago')}
${activityRow('Seats added', 'Tidewright · 1 h ago')}
${activityRow('Trial started', 'Oakhollow · 3 h ago')}</div>
</div></div></div></div></div></section>`;
